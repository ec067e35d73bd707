// Small helpers for the code that listens or sends requests.
#pragma once

#include <QHostAddress>

class QNetworkRequest;

namespace NetworkUtil {

// Where to listen for a host text: an address, or "localhost". Null for anything else, which Qt would take
// to mean every interface.
QHostAddress listenAddress(const QString& host);

// Lets the process have as many open files as the system allows it, and gives that number.
qint64 raiseOpenFileLimit();

// Numbers a request, so that the log lines about it can be told from those about others. For one thread.
void setNetworkRequestId(QNetworkRequest* request);
int networkRequestId(const QNetworkRequest& request);
bool hasNetworkRequestId(const QNetworkRequest& request);

} // namespace NetworkUtil
