// A cache over a new database in which Ann and Bob share a room.
#pragma once

#include "storage_cache/StorageCache.h"
#include "support/LogCapture.h"
#include "support/Test.h"
#include "support/storage/Entities.h"
#include "support/storage/TemporaryStorage.h"

#include <QRegularExpression>

class CacheFixture : public testing::Test
{
protected:
    Storage* cache() const { return m_cache.get(); }
    TextMessageDao* messages() const { return m_cache->textMessageDao(); }
    AttachmentDao* attachments() const { return m_cache->attachmentDao(); }

    // What lies behind the cache. A write to it shows whether a later answer comes from memory.
    Storage* uncached() const { return m_uncached; }

    void stop() { m_cache.reset(); }
    void start() { m_cache = open(); }
    void restart()
    {
        stop();
        start();
    }

    // One of the numbers in the cache's log text.
    int sizeOf(const QString& part) const
    {
        const auto match =
            QRegularExpression("\\b" + part + R"(\.size\(\)=(\d+))").match(m_cache->toString());
        return match.hasMatch() ? match.captured(1).toInt() : -1;
    }

    FlatSet<qint64> unreadIds(const User& user) const
    {
        return messages()->unreadTextMessagesSummaryByUserId(user.m_userId).unreadTextMessageIdsInAllRooms();
    }

    QStringList complaints() { return m_log.take(QtWarningMsg); }

    LogCapture m_log;
    TemporaryDatabase m_database;
    Storage* m_uncached = nullptr;
    std::unique_ptr<StorageCache> m_cache = open();

    const User m_ann = addUser(cache(), "ann");
    const User m_bob = addUser(cache(), "bob");
    const Room m_room = addRoom(cache(), {m_ann, m_bob});

private:
    std::unique_ptr<StorageCache> open()
    {
        std::unique_ptr<Storage> storage = m_database.open();
        m_uncached = storage.get();
        return std::make_unique<StorageCache>(std::move(storage));
    }
};
