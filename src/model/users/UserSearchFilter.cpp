#include "model/users/UserSearchFilter.h"

namespace UserSearchFilter {

int distance(const User& user, const QString& phrase)
{
    const qsizetype inUserName = user.m_userName.indexOf(phrase, 0, Qt::CaseInsensitive);
    return int(inUserName >= 0 ? inUserName : user.displayName().indexOf(phrase, 0, Qt::CaseInsensitive));
}

QList<User> filteredAndSortedBySearchPhrase(const QList<User>& users, const QString& phrase, int maxCount)
{
    const QString trimmedPhrase = phrase.trimmed();
    if (maxCount <= 0 || trimmedPhrase.isEmpty())
        return {};

    std::vector<std::pair<int, qsizetype>> distancesAndIndexes;
    for (qsizetype index = 0; index < users.size(); ++index) {
        if (const int position = distance(users[index], trimmedPhrase); position >= 0)
            distancesAndIndexes.emplace_back(position, index);
    }
    std::vector<std::pair<int, qsizetype>> best(std::min<size_t>(distancesAndIndexes.size(), maxCount));
    std::ranges::partial_sort_copy(distancesAndIndexes, best);

    QList<User> found;
    for (const auto& [position, index] : best)
        found.append(users[index]);
    return found;
}

} // namespace UserSearchFilter
