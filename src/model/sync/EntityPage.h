// A client finds out what has changed in a room in narrowing steps: it compares one checksum for the room,
// then one for each page of consecutive ids, then the times of the ids on the pages that differ.
#pragma once

#include "model/sync/PageChecksum.h"
#include "serialization/Fields.h"

struct EntityPage : ListRecord<EntityPage>
{
    static constexpr bool isWrittenWhenNull = true;
    static constexpr Unreadable unreadable = Unreadable::LogsList;

    qint64 m_minEntityId = 0;
    qint64 m_maxEntityId = 0;
    PageChecksum m_checksum;

    FIELDS(m_minEntityId, m_maxEntityId, m_checksum)
};

Q_DECLARE_TYPEINFO(EntityPage, Q_RELOCATABLE_TYPE);

struct EntityPageList
{
    using value_type = EntityPage;

    QList<EntityPage> m_pages;

    EntityPageList() = default;
    EntityPageList(QList<EntityPage> pages) : m_pages(std::move(pages)) {}

    auto begin() const { return m_pages.cbegin(); }
    auto end() const { return m_pages.cend(); }

    // The summary checksum: SHA-1 of the checksums of the pages.
    QByteArray calculateChecksum() const;

    QString toString() const;

    bool operator==(const EntityPageList&) const = default;
};
