// Logging in and out, and how the requester and the server are.
#include "client_server_protocol/messages/Diagnostics.h"
#include "client_server_protocol/messages/Login.h"
#include "http_request_processor/api/JsonBody.h"
#include "http_request_processor/authentication/TarnelUserSessionIdCookie.h"
#include "http_request_processor/routes/Routes.h"

namespace routes {
namespace {

void answerLogin(const ApiCall& call, const LoginResponse& login)
{
    // Every status but success gets the same words, so the client can't tell from them what was
    // wrong.
    if (login.status() != LoginResponseStatus::Success)
        return call.answer(JsonResponse::unauthorized("The username or password is invalid."));

    // The cookie is a header, so it is set before the answer is given. A failed login has returned
    // by now and sets none.
    TarnelUserSessionIdCookie::setTo(call.response(), login.userSessionId());
    call.answer(QJsonObject{{"userId", login.userId()}});
}

// The keys name no units, so clients have to know them: uptime and timestamp are in milliseconds,
// disk space and RAM in bytes, CPU usage in percent. Renaming a key breaks whoever reads it.
void answerHealth(const ApiCall& call, const ServerHealthResponse& response)
{
    const TarnelServerHealth& health = response.tarnelServerHealth();
    call.answer(QJsonObject{
        {"uptime", health.m_serverUptimeInMillis},
        {"timestamp", health.m_samplingTimestampInMillis},
        {"totalDiskSpace", health.m_totalDiskSpaceInBytes},
        {"diskSpaceUsedByDatabase", health.m_diskSpaceUsedByDatabaseInBytes},
        {"diskSpaceUsedByAttachments", health.m_diskSpaceUsedByAttachmentsInBytes},
        {"totalRam", health.m_totalRamInBytes},
        {"freeRam", health.m_freeRamInBytes},
        {"ramUsedByCurrentProcess", health.m_ramUsedByCurrentProcessInBytes},
        {"totalCpuUsage", health.m_totalCpuUsageInPercents},
        {"cpuUsageByCurrentProcess", health.m_cpuUsageByCurrentProcessInPercents},
        {"cpuUsageByMainThread", health.m_cpuUsageByMainThreadInPercents},
        {"serverVersion", response.tarnelServerVersion()},
        {"minProtocolVersion", response.tarnelServerMinProtocolVersion()},
        {"maxProtocolVersion", response.tarnelServerMaxProtocolVersion()},
    });
}

} // namespace

void postLogin(const ApiCall& call)
{
    JsonBody::read(call, [](const ApiCall& call, const QJsonObject& json) {
        // A key that is missing or holds no string reads as an empty one. It is not refused here
        // but goes into the login request like any other, and answerLogin reports the outcome.
        const LoginRequest request(Request::nextRequestId(), json["userName"].toString(),
                                   json["password"].toString(), ClientType::Web,
                                   /*clientDeviceToken=*/QString(),
                                   /*isClientSignedByProductionCertificate=*/false);
        call.ask<LoginResponse>(request, answerLogin);
    });
}

void postLogout(const ApiCall& call)
{
    // The request names neither user nor session, so whose login ends depends on the call that
    // carries it.
    call.askAndAcknowledge(LogoutRequest(Request::nextRequestId()));
}

void getStatus(const ApiCall& call)
{
    // Answered at once from what the call knows of its requester, without a protocol request.
    call.answer(QJsonObject{{"userId", call.requesterUserId()}});
}

void getServerHealth(const ApiCall& call)
{
    // Asked for as a protocol request, unlike the status above, so the answer is put together in
    // answerHealth once the response is there.
    call.ask<ServerHealthResponse>(ServerHealthRequest(Request::nextRequestId()), answerHealth);
}

} // namespace routes
