// The small pictures by which clients show users in their lists, many in one answer.
#include "client_server_protocol/messages/Pictures.h"
#include "engine/Engine.h"
#include "engine/users/UserEngine.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/AnswerBudget.h"
#include "network_message_processor/handlers/Families.h"
#include "server/TarnelServer.h"
#include "server/ThumbnailMaker.h"

namespace handlers {
namespace {

// Every id has its entry, whether or not it is anybody's, and a request can name millions.
constexpr qsizetype MaxEntriesMadeOnMainThread = 20'000;

UserThumbnailsResponse answerTo(const UserThumbnailsRequest& request, const ThumbnailMaker::Thumbnails& made)
{
    AnswerBudget budget;
    UserThumbnails thumbnails;
    for (const qint64 userId : request.userIds()) {
        const QByteArray thumbnail = made.value(userId);
        if (!budget.take(AnswerBudget::SizeOfAnIdAndAHeader + thumbnail.size()))
            break;
        thumbnails.insert(thumbnails.cend(), userId, thumbnail);
    }
    return UserThumbnailsResponse(request.requestId(), thumbnails);
}

Reading<UserThumbnailsResponse> userThumbnails(UserThumbnailsRequest request, RequestContext context)
{
    auto thumbnails = answerOf<ThumbnailMaker::Thumbnails>(
        [=](const auto& receive) {
            context.server()->thumbnailMaker()->order(
                context.engine()->userEngine()->existingUserIds(request.userIds()), receive);
        },
        LongWorkRun::Requester::GoesOn);
    const ThumbnailMaker::Thumbnails made = co_await thumbnails;
    if (request.userIds().size() <= MaxEntriesMadeOnMainThread)
        co_return answerTo(request, made);
    co_await memoryForMuch();
    auto answer = onPool([request, made] { return answerTo(request, made); });
    co_return co_await answer;
}

} // namespace

HandlerRows thumbnailRows()
{
    return {on(gate::always, userThumbnails)};
}

} // namespace handlers
