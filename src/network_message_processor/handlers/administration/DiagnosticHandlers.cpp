// How the server is doing, for administrators, and how the connections are doing, for everybody.
#include "client_server_protocol/messages/Diagnostics.h"
#include "client_server_protocol/messages/Pings.h"
#include "diagnostics/ApplicationLogger.h"
#include "diagnostics/ExecutionMonitor.h"
#include "diagnostics/RamInfo.h"
#include "engine/Engine.h"
#include "engine/rooms/UserToRoomRelationEngine.h"
#include "network/TcpConnectionPool.h"
#include "network_message_processor/gate/GateRules.h"
#include "network_message_processor/handlers/AnswerBudget.h"
#include "network_message_processor/handlers/Families.h"
#include "network_message_processor/handlers/ProtocolVersions.h"
#include "server/TarnelServer.h"
#include "server/TarnelServerHealthProbe.h"
#include "server/sessions/UserSessionPool.h"

#include <QCoreApplication>

namespace handlers {
namespace {

// Gathers figures from the session pool, the health probe, the process and the crash report files,
// and carries out a few interventions. Both ping handlers start from sessionsOfRoomMates, so a
// user gets figures only for those whom the engine relates to him by mutual rooms. Ping times and
// crash reports are collected against an AnswerBudget and end early when it is used up. No handler
// checks any rights itself: the gate beside it in diagnosticRows decides who gets that far.
QList<UserSession*> sessionsOfRoomMates(const RequestContext& context)
{
    return context.server()->userSessionPool()->userSessionsByUserIds(
        context.engine()->userToRoomRelationEngine()->userIdsByMutualRooms(context.userId()));
}

PingScoresResponse pingScores(const PingScoresRequest& request, const RequestContext& context)
{
    PingScores scores;
    for (UserSession* session : sessionsOfRoomMates(context)) {
        // A session can be without a connection. Its user is then left out of the answer, not
        // given a score of zero.
        if (session->connection())
            scores.insert(session->userId(), session->pingStats().pingScore());
    }
    return PingScoresResponse(request.requestId(), scores);
}

PingTimesResponse pingTimes(const PingTimesRequest& request, const RequestContext& context)
{
    AnswerBudget budget;
    PingTimes times;
    for (UserSession* session : sessionsOfRoomMates(context)) {
        const QList<qint16> tail = session->pingStats().tail(request.maxPingTimesCount());
        // Room is taken before the entry is inserted, so the answer never outgrows the budget. A
        // tail of 20 times costs 40 bytes on top of the id and header. The first tail that does
        // not fit ends the list, and the room mates after it are missing.
        if (!budget.take(AnswerBudget::SizeOfAnIdAndAHeader + tail.size() * qsizetype(sizeof(qint16))))
            break;
        times.m_roundTripTimesByUserId.insert(session->userId(), tail);
    }
    return PingTimesResponse(request.requestId(), times);
}

SetUserSessionDiagnosticSettingsResponse setEchoes(const SetUserSessionDiagnosticSettingsRequest& request,
                                                   const RequestContext& context)
{
    // Without a session there is nothing to set, and the answer is the same.
    if (UserSession* session = context.findRequesterSession())
        session->setUserSessionDiagnosticSettings(request.userSessionDiagnosticSettings());
    return SetUserSessionDiagnosticSettingsResponse(request.requestId());
}

ServerHealthResponse serverHealth(const ServerHealthRequest& request, const RequestContext& context)
{
    const TarnelServer* server = context.server();
    return ServerHealthResponse(request.requestId(), server->healthProbe()->tarnelServerHealth(),
                                QCoreApplication::applicationVersion(), MinProtocolVersion,
                                MaxProtocolVersion, server->healthProbe()->uptimeMs(),
                                server->tcpConnectionPool()->connectionCount(),
                                server->userSessionPool()->userSessionCount());
}

// The newest first.
ServerCrashReportsResponse crashReports(const ServerCrashReportsRequest& request, const RequestContext&)
{
    QFileInfoList files = ApplicationLogger::crashReportFilesListedByTime();
    AnswerBudget budget;
    QStringList reports;
    // The limit counts reports, not files: a file that is skipped below does not use it up. A
    // limit of zero gives an empty list.
    while (!files.isEmpty() && reports.size() < request.limit()) {
        QFile file(files.takeLast().absoluteFilePath());
        // The size is compared before reading, so that a file too large for any answer is not
        // loaded at all. Such a file is passed over and older ones still get their chance.
        if (budget.canNeverHold(file.size()) || !file.open(QIODevice::ReadOnly))
            continue;
        const QString report = "File: " + file.fileName() + "\r\n\r\n" + QString::fromUtf8(file.readAll());
        // Measured again as it will be sent, since the line with the file name and the conversion
        // to UTF-8 can make it longer than the file. Here a lack of room ends the list.
        if (!budget.take(arg_item::CountedHeaderSize + report.toUtf8().size()))
            break;
        reports.append(report);
    }
    return ServerCrashReportsResponse(request.requestId(), reports);
}

DeleteServerCrashReportsResponse deleteCrashReports(const DeleteServerCrashReportsRequest& request,
                                                    const RequestContext&)
{
    // This removes the reports that crashReports had skipped or had no room for, too.
    ApplicationLogger::removeAllCrashReportFiles();
    return DeleteServerCrashReportsResponse(request.requestId());
}

SimulateServerCrashResponse simulateCrash(const SimulateServerCrashRequest& request, const RequestContext&)
{
    // A thread type that is neither of the two causes no crash and just gets the answer.
    if (request.crashThreadType() == SimulateServerCrashRequest::CurrentThread)
        ExecutionMonitor::simulateCrashInCurrentThread();
    if (request.crashThreadType() == SimulateServerCrashRequest::NewThread)
        ExecutionMonitor::simulateCrashInNewThread();
    return SimulateServerCrashResponse(request.requestId());
}

ClearStorageCacheResponse clearStorageCache(const ClearStorageCacheRequest& request,
                                            const RequestContext& context)
{
    // Both figures are for the whole process, so their difference is only roughly the size of the
    // cache: other threads allocate meanwhile, and freed memory need not go back to the system at
    // once. The second can even be the larger.
    const qint64 bytesBefore = RamInfo::fetch().m_currentProcessRamUseInBytes;
    context.engine()->clearStorageCache();
    const qint64 bytesAfter = RamInfo::fetch().m_currentProcessRamUseInBytes;
    return ClearStorageCacheResponse(request.requestId(), bytesBefore, bytesAfter);
}

} // namespace

HandlerRows diagnosticRows()
{
    // clang-format off
    return {
        on(gate::always, pingScores),
        on(gate::always, pingTimes),
        on(gate::always, setEchoes),
        on(gate::adminOnly, serverHealth),
        on(gate::adminOnly, crashReports),
        on(gate::adminOnly, deleteCrashReports),
        on(gate::adminOnly, simulateCrash),
        on(gate::adminOnly, clearStorageCache),
    };
    // clang-format on
}

} // namespace handlers
