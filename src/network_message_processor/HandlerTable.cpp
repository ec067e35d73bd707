#include "network_message_processor/HandlerTable.h"

#include "network_message_processor/handlers/Families.h"

using namespace handlers;

const HandlerTable& HandlerTable::global()
{
    // clang-format off
    static const HandlerTable table{
        connectionRows(), loginRows(), sessionRows(), pushSettingRows(),
        accountRows(), importRows(), selfRegistrationRows(), userLookupRows(), pictureRows(), thumbnailRows(),
        chartRows(), roomRows(), membershipRows(),
        textMessageRows(), readMarkRows(), synchronisationRows(), historyRows(),
        attachmentRows(), attachmentTransferRows(),
        presenceRows(), callRows(), intercomRows(), screenSharingRows(),
        settingRows(), mailRows(), diagnosticRows(),
        unservedRows(),
    };
    // clang-format on
    return table;
}

HandlerTable::HandlerTable(std::initializer_list<HandlerRows> families)
{
    for (const HandlerRows& rows : families) {
        for (const HandlerRow& row : rows) {
            if (find(row.m_type))
                qFatal("The handler table has two rows for %s", qPrintable(row.m_type.name()));
            m_rowByCode.insert(row.m_type.value(), row);
        }
    }
}

const HandlerRow* HandlerTable::find(NetworkMessageType type) const
{
    const auto found = m_rowByCode.constFind(type.value());
    return found == m_rowByCode.constEnd() ? nullptr : &*found;
}
