#include "network/NetworkUtil.h"

#include <QAbstractSocket>
#include <QNetworkRequest>

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/resource.h>

QHostAddress NetworkUtil::listenAddress(const QString& host)
{
    if (host.compare("localhost", Qt::CaseInsensitive) == 0)
        return QHostAddress::LocalHost;
    return QHostAddress(withoutBrackets(host));
}

QString NetworkUtil::withoutBrackets(const QString& host)
{
    return host.startsWith('[') && host.endsWith(']') ? host.sliced(1).chopped(1) : host;
}

qint64 NetworkUtil::raiseOpenFileLimit()
{
    rlimit limit{};
    getrlimit(RLIMIT_NOFILE, &limit);
    const rlimit raised{limit.rlim_max, limit.rlim_max};
    return qint64(setrlimit(RLIMIT_NOFILE, &raised) == 0 ? raised.rlim_cur : limit.rlim_cur);
}

void NetworkUtil::acknowledgeNow(const QAbstractSocket& socket)
{
    const int on = 1;
    setsockopt(int(socket.socketDescriptor()), IPPROTO_TCP, TCP_QUICKACK, &on, sizeof on);
}

void NetworkUtil::limitUnsentBytes(const QAbstractSocket& socket, int byteCount)
{
    setsockopt(int(socket.socketDescriptor()), IPPROTO_TCP, TCP_NOTSENT_LOWAT, &byteCount, sizeof byteCount);
}

void NetworkUtil::setNetworkRequestId(QNetworkRequest* request)
{
    static quint16 nextId = 1;
    request->setAttribute(QNetworkRequest::User, int(nextId++));
}

int NetworkUtil::networkRequestId(const QNetworkRequest& request)
{
    return request.attribute(QNetworkRequest::User).toInt();
}

bool NetworkUtil::hasNetworkRequestId(const QNetworkRequest& request)
{
    return request.attribute(QNetworkRequest::User).isValid();
}
