/*
 * Ranks users by where a phrase stands in their names and keeps the best few. The search turns
 * each match into a pair of position and index, so that users themselves are copied only once they
 * are chosen.
 */
#include "model/users/UserSearchFilter.h"

namespace UserSearchFilter {
namespace {

// A search can take the length of the name times that of the phrase, and users choose both.
constexpr qsizetype MaxSearchedLength = 1000;

int positionIn(QStringView name, const QString& phrase)
{
    // A match must lie wholly within the first 1000 code units, so a longer phrase is never found.
    return int(name.left(MaxSearchedLength).indexOf(phrase, 0, Qt::CaseInsensitive));
}

} // namespace

int distance(const User& user, const QString& phrase)
{
    const int inUserName = positionIn(user.m_userName, phrase);
    // The user name wins even if the display name matches earlier: positions 4 and 0 give 4.
    return inUserName >= 0 ? inUserName : positionIn(user.displayName(), phrase);
}

QList<User> filteredAndSortedBySearchPhrase(const QList<User>& users, const QString& phrase, int maxCount)
{
    const QString trimmedPhrase = phrase.trimmed();
    // An empty phrase would stand at position 0 of every name, and a negative maxCount would
    // become a huge size below.
    if (maxCount <= 0 || trimmedPhrase.isEmpty())
        return {};

    std::vector<std::pair<int, qsizetype>> distancesAndIndexes;
    for (qsizetype index = 0; index < users.size(); ++index) {
        if (const int position = distance(users[index], trimmedPhrase); position >= 0)
            distancesAndIndexes.emplace_back(position, index);
    }
    // The size of this vector is the limit: 30 matches and a maxCount of 10 leave the 10 smallest
    // pairs, sorted. The index decides between equal positions.
    std::vector<std::pair<int, qsizetype>> best(std::min<size_t>(distancesAndIndexes.size(), maxCount));
    std::ranges::partial_sort_copy(distancesAndIndexes, best);

    QList<User> found;
    for (const auto& [position, index] : best)
        found.append(users[index]);
    return found;
}

} // namespace UserSearchFilter
