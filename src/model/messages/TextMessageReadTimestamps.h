// Who has read a message, and when: user ids with a time each.
#pragma once

#include "model/sync/IdToTimeMap.h"

class TextMessageReadTimestamps : public IdToTimeMap
{
public:
    using IdToTimeMap::IdToTimeMap;

    qint64 countRead() const { return size(); }
    QList<qint64> userIds() const { return keys(); }

    // Never fails: bytes that make no whole entry are ignored.
    static TextMessageReadTimestamps fromByteArray(QByteArrayView bytes)
    {
        return TextMessageReadTimestamps(entriesOf(bytes));
    }

    QString toString() const { return "TextMessageReadTimestamps[" + entriesText() + "]"; }
};
