// The small pictures by which clients show users in their lists, many in one answer.
#include "client_server_protocol/messages/Pictures.h"
#include "engine/Engine.h"
#include "engine/users/UserEngine.h"
#include "network_message_processor/LongWork.h"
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

void userThumbnails(const UserThumbnailsRequest& request, const RequestContext& context,
                    Reply<UserThumbnailsResponse> reply)
{
    const auto answer = [request, reply = std::make_shared<Reply<UserThumbnailsResponse>>(std::move(reply)),
                         aside =
                             std::make_shared<WorkAside>(context)](const ThumbnailMaker::Thumbnails& made) {
        if (request.userIds().size() <= MaxEntriesMadeOnMainThread)
            reply->send(answerTo(request, made));
        else
            reply->sendFromPool([request, made] { return answerTo(request, made); });
    };
    const UserSet users = context.engine()->userEngine()->usersByUserIds(request.userIds());
    context.server()->thumbnailMaker()->order(users.userIds(), answer);
}

} // namespace

HandlerRows thumbnailRows()
{
    return {on(gate::always, userThumbnails)};
}

} // namespace handlers
