// Requests that change so much that the server may work on one for minutes, in slices. Their answers are
// small.
#pragma once

#include <QByteArrayView>

namespace client_server_protocol {

// Looks only at the first bytes of a message, which may be compressed.
bool isLongWrite(QByteArrayView message);

} // namespace client_server_protocol
