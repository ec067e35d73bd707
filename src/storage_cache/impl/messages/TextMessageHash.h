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

    // A message that was just written is wanted at once, to be sent to the members of its room.
    void onInserted(const TextMessage& message) { hold(message); }
    void onUpdated(const TextMessage& message, const TextMessage&) { hold(message); }
    void onDeleted(const TextMessage& message) { forget(message.m_textMessageId); }
};

} // namespace storage_cache_impl
