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

bool maySeeDetails(const RequestContext& context)
{
    return maySeeOtherUsersPersonalDetails(Asker(context.userId(), context.engine())).isGranted();
}

QList<User> asShownToRequester(QList<User> users, const RequestContext& context)
{
    UserList found(std::move(users));
    found.clearPasswordHashesForAllUsers();
    if (!maySeeDetails(context))
        found.clearPersonalDetailsForAllUsers({context.userId()});
    return found.toList();
}

// Whoever is changed while the others are collected may come as he was: the client is told to synchronise,
// and then finds that he has changed.
LongWork<UsersByUserIdsResponse> usersWithin(AnswerBudget* budget, UsersByUserIdsRequest request,
                                             RequestContext context)
{
    const UserEngine* users = context.engine()->userEngine();
    const FlatSet<qint64> ids = users->existingUserIds(request.userIds());
    QList<User> shown;
    bool hasSeenDetails = false;
    for (const qint64 id : ids) {
        const User user = users->findUserByUserId(id);
        const qsizetype size = AnswerBudget::sizeOf(user);
        if (budget->canNeverHold(size)) {
            qWarning() << "User is too large to be sent:" << id;
        } else if (!user.isNull()) {
            if (!budget->take(size))
                break;
            hasSeenDetails = hasSeenDetails || maySeeDetails(context);
            shown.append(asShownToRequester({user}, context));
        }
        co_await giveWay();
    }
    // He may have lost that right meanwhile.
    if (hasSeenDetails && !maySeeDetails(context))
        shown = asShownToRequester(shown, context);
    co_return UsersByUserIdsResponse(request.requestId(), UserSet(shown));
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
