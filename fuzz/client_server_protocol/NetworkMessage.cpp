// Whatever the bytes: a few short log lines at most, and a message that was read can be printed, cloned,
// written and read again. Within a limit the same is read, or nothing.
#include "client_server_protocol/NetworkMessage.h"
#include "Fuzz.h"
#include "common/ReadBudget.h"

#include <QScopeGuard>

using namespace client_server_protocol;

namespace {

// Besides those about single values: the error item, the nested lists, the class and the factory.
constexpr int MaxLogLines = ReadBudget::MaxComplaints + 6;

int logLines = 0;

std::unique_ptr<NetworkMessage> readCountingLogLines(const QByteArray& bytes)
{
    logLines = 0;
    const QtMessageHandler previous = qInstallMessageHandler(
        [](QtMsgType, const QMessageLogContext&, const QString&) { require(++logLines <= MaxLogLines); });
    const auto restore = qScopeGuard([&] { qInstallMessageHandler(previous); });
    return NetworkMessage::createFromByteArray(bytes);
}

} // namespace

void fuzz(const QByteArray& bytes)
{
    const auto message = readCountingLogLines(bytes);
    require(message || logLines > 0);
    const auto within = NetworkMessage::createWithin(/*maxInflatedSize=*/100, bytes);
    require(!within || bool(*within) == bool(message));
    if (!message)
        return;
    require(!message->isNull() && message->toString().startsWith(message->type().name()));

    const auto again = readCountingLogLines(message->clone()->toByteArray(Compression::Allowed));
    require(again
            && again->toByteArray(Compression::Forbidden).size()
                   == message->toByteArray(Compression::Forbidden).size());
}
