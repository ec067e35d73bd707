// Small helpers for the code that listens or sends requests.
#pragma once

#include <QHostAddress>

class QAbstractSocket;
class QNetworkRequest;

namespace NetworkUtil {

// Where to listen for a host text: an address, or "localhost". Null for anything else, which Qt would take
// to mean every interface.
QHostAddress listenAddress(const QString& host);

// The form in which Qt takes an IPv6 address. Any other host stays as it is.
QString withoutBrackets(const QString& host);

// Lets the process have as many open files as the system allows it, and gives that number.
qint64 raiseOpenFileLimit();

// Acknowledges now what the socket has received. The system would wait for some 40 ms to send that along with
// an answer, and most clients hold the rest of a large message back until then.
void acknowledgeNow(const QAbstractSocket& socket);

// Lets the system keep no more than so many bytes that the line has not yet taken. By itself it keeps
// megabytes, and whatever is written next comes behind them.
void limitUnsentBytes(const QAbstractSocket& socket, int byteCount);

// Numbers a request, so that the log lines about it can be told from those about others. For one thread.
void setNetworkRequestId(QNetworkRequest* request);
int networkRequestId(const QNetworkRequest& request);
bool hasNetworkRequestId(const QNetworkRequest& request);

} // namespace NetworkUtil
