// Users are fetched by id or searched by name. Anybody may be found, but he comes without what the requester
// may not know of him.
#include "client_server_protocol/messages/Users.h"
#include "engine/Engine.h"
#include "engine/users/UserEngine.h"
#include "model/users/UserList.h"
#include "model/users/UserSearchFilter.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/AnswerBudget.h"
#include "network_message_processor/handlers/Families.h"

namespace handlers {
namespace {

constexpr int MaxSearchResultCount = 10;

// As many of them as fit into an answer.
QList<User> asShownToRequester(QList<User> users, const RequestContext& context)
{
    UserList found(std::move(users));
    found.clearPasswordHashesForAllUsers();
    if (maySeeOtherUsersPersonalDetails(Asker(context.userId(), context.engine())).isDenied())
        found.clearPersonalDetailsForAllUsers({context.userId()});

    AnswerBudget budget;
    QList<User> shown;
    for (const User& user : found.toList()) {
        const qsizetype size = AnswerBudget::sizeOf(user);
        if (AnswerBudget::canNeverHold(size))
            qWarning() << "User is too large to be sent:" << user.m_userId;
        else if (budget.take(size))
            shown.append(user);
        else
            break;
    }
    return shown;
}

UsersByUserIdsResponse usersByUserIds(const UsersByUserIdsRequest& request, const RequestContext& context)
{
    const UserSet found = context.engine()->userEngine()->usersByUserIds(request.userIds());
    return UsersByUserIdsResponse(request.requestId(), UserSet(asShownToRequester(found.toList(), context)));
}

SearchUserResponse searchUsers(const SearchUserRequest& request, const RequestContext& context)
{
    const QList<User> found = UserSearchFilter::filteredAndSortedBySearchPhrase(
        context.engine()->userEngine()->allUsers().toList(), request.searchPhrase(), MaxSearchResultCount);
    return SearchUserResponse(request.requestId(), asShownToRequester(found, context));
}

} // namespace

HandlerRows userLookupRows()
{
    return {
        on(gate::always, usersByUserIds),
        on(gate::searchUsers, searchUsers),
    };
}

} // namespace handlers
