// The one table of all that a client may send: a row a message type, gathered from the families in handlers/.
// A type without a row is refused. HandlerRow.h says how a row is written.
#pragma once

#include "network_message_processor/HandlerRow.h"

#include <QHash>

class HandlerTable
{
public:
    static const HandlerTable& global();

    // Two rows for one type are fatal: one of the two rules would never be asked.
    explicit HandlerTable(std::initializer_list<HandlerRows> families);

    // Nullptr if there is none.
    const HandlerRow* find(client_server_protocol::NetworkMessageType type) const;

private:
    QHash<qint16, HandlerRow> m_rowByCode;
};
