#pragma once

#include "serialization/ArgReader.h"

#include <QMap>

class ArgMap
{
public:
    void insertItem(qint16 key, const ArgList& item) { m_items.insert(key, item); }
    ArgList item(qint16 key) const { return m_items.value(key); }

    QByteArray toByteArray() const
    {
        ArgList args;
        for (auto entry = m_items.begin(); entry != m_items.end(); ++entry) {
            args.appendInt16(entry.key());
            args.appendByteArray(entry->data());
        }
        return args.data();
    }

    static bool fromByteArray(const QByteArray& bytes, ArgMap* map)
    {
        ArgReader reader(bytes);
        ArgMap result;
        while (reader.hasNext()) {
            const qint16 key = reader.nextInt16();
            ArgList item;
            if (!ArgList::fromByteArray(reader.nextByteArray(), &item) || item.size() != 1)
                return false;
            result.insertItem(key, item);
        }
        if (reader.hasError())
            return false;
        *map = result;
        return true;
    }

private:
    QMap<qint16, ArgList> m_items;
};
