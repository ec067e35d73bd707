// Finds users by a part of their name, in any case. The earlier it stands, the better the match.
#pragma once

#include "model/users/User.h"

namespace UserSearchFilter {

// Where the phrase stands in the user name or, failing that, in the display name; -1 if in neither.
int distance(const User& user, const QString& phrase);

// The best match first, equal ones in the order given. A blank phrase finds nobody.
QList<User> filteredAndSortedBySearchPhrase(const QList<User>& users, const QString& phrase, int maxCount);

} // namespace UserSearchFilter
