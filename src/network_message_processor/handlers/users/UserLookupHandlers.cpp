// Users are fetched by id or searched by name. Anybody may be found, but he comes without what the requester
// may not know of him.
#include "client_server_protocol/messages/Users.h"
#include "engine/Engine.h"
#include "engine/users/UserEngine.h"
#include "model/users/UserList.h"
#include "model/users/UserSearchFilter.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/Families.h"
#include "network_message_processor/handlers/WithinFrame.h"

namespace handlers {
namespace {

constexpr int MaxSearchResultCount = 10;

QList<User> asShownToRequester(QList<User> users, const RequestContext& context)
{
    UserList found(std::move(users));
    found.clearPasswordHashesForAllUsers();
    if (maySeeOtherUsersPersonalDetails(Asker(context.userId(), context.engine())).isDenied())
        found.clearPersonalDetailsForAllUsers({context.userId()});
    return found.toList();
}

// First it is found out how many fit, in slices, and then they are taken as they are at that moment.
LongWork<UsersByUserIdsResponse> usersWithin(AnswerBudget* budget, UsersByUserIdsRequest request,
                                             RequestContext context)
{
    const UserEngine* users = context.engine()->userEngine();
    QList<qint64> ids;
    for (const qint64 id : users->usersByUserIds(request.userIds()).userIds()) {
        const qsizetype size = AnswerBudget::sizeOf(users->findUserByUserId(id));
        if (budget->canNeverHold(size))
            qWarning() << "User is too large to be sent:" << id;
        else if (budget->take(size))
            ids.append(id);
        else
            break;
        co_await giveWay();
    }
    co_return UsersByUserIdsResponse(
        request.requestId(), UserSet(asShownToRequester(users->usersByUserIds(ids).toList(), context)));
}

Reading<UsersByUserIdsResponse> usersByUserIds(UsersByUserIdsRequest request, RequestContext context)
{
    return withinFrame<UsersByUserIdsResponse>(
        context, [=](AnswerBudget* budget) { return usersWithin(budget, request, context); });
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
