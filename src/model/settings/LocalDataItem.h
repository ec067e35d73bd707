// Data that belongs to this installation and is never sent to a client, such as the snapshot of the cache.
#pragma once

#include "common/Record.h"

#include <QMap>

class LocalDataItemDataType : public EnumValue<LocalDataItemDataType>
{
public:
    // The database keeps the numbers, and an earlier version may come to read them: none gets a second
    // meaning.
    enum Value : qint8 {
        Undefined,
        TextMessagesReadTimestamps,
        StorageCache,
        HistoryToClear,
        FilesToRemove,
        RoomToDelete,
        TextMessageToDelete,
        FileToImport,
        RoomsToJoin,
        MembersToCopy,
        RoomToFill,
    };
    static constexpr EnumRow rows[] = {
        {Undefined, "Undefined"},
        {TextMessagesReadTimestamps, "TextMessagesReadTimestamps"},
        {StorageCache, "StorageCache"},
        {HistoryToClear, "HistoryToClear"},
        {FilesToRemove, "FilesToRemove"},
        {RoomToDelete, "RoomToDelete"},
        {TextMessageToDelete, "TextMessageToDelete"},
        {FileToImport, "FileToImport"},
        {RoomsToJoin, "RoomsToJoin"},
        {MembersToCopy, "MembersToCopy"},
        {RoomToFill, "RoomToFill"},
    };

    constexpr LocalDataItemDataType(Value value = Undefined) : EnumValue(value) {}
};

struct LocalDataItem : NullableRecord<LocalDataItem>
{
    qint64 m_localDataItemId = 0;
    LocalDataItemDataType m_dataType;
    QByteArray m_data;

    FIELDS(m_localDataItemId, m_dataType, m_data)

    // Read times by text message id. Data of another type, or damaged, is logged and gives none.
    void setDataAsTextMessagesReadTimestamps(const QMap<qint64, qint64>& readTimes);
    QMap<qint64, qint64> dataAsTextMessagesReadTimestamps() const;

    QString toString() const;
};
