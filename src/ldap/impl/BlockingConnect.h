// Opens the connection that libldap then speaks on. Left to itself, libldap either cannot be interrupted
// while it connects, or tries only the first address of a name.
#pragma once

#include "tasks/ConnectionThread.h"

// A blocking socket that the link watches, or -1 and the reason. The addresses of the host share the time.
int connectBlocking(const QByteArray& host, quint16 port, int timeoutMs, ConnectionThread::Link& link,
                    QString* reason);
