// The messages that are in use, by id.
#pragma once

#include "storage/TextMessageDao.h"
#include "storage_cache/impl/shared/EntityHash.h"

namespace storage_cache_impl {

inline qsizetype sizeInBytes(const TextMessage& message)
{
    return message.m_text.size() * qsizetype(sizeof(QChar)) + message.m_properties.serializedSize();
}

class TextMessageHash : public EntityHash<TextMessage, sizeInBytes>
{
public:
    static constexpr qsizetype MaxMessages = 10240;

    explicit TextMessageHash(TextMessageDao* dao)
        : EntityHash(MaxMessages, [dao](qint64 id) { return dao->findTextMessageByTextMessageId(id); })
    {
    }

    // Only what has been read from the database is held. An update is read back, an insertion is not.
    void onInserted(const TextMessage& message) { forget(message.m_textMessageId); }
    void onUpdated(const TextMessage& stored, const TextMessage&) { hold(stored); }
    void onDeleted(const TextMessage& message) { forget(message.m_textMessageId); }
};

} // namespace storage_cache_impl
