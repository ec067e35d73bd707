// Random writes over few users and rooms, so that they keep running into each other. Many of them the
// database refuses, and many are nothing that the engine would do: the cache must not depend on its manners.
#pragma once

#include "support/storage/Entities.h"

#include <functional>
#include <random>

class RandomWrites
{
public:
    using Write = std::function<void(Storage*)>;

    static constexpr qint64 UserCount = 6;
    static constexpr qint64 RoomCount = 5;

    // It looks into the storage to aim at what exists, and never changes it.
    RandomWrites(unsigned seed, Storage* storage) : m_random(seed), m_storage(storage) {}

    Write next();

    // From 1 to the count.
    qint64 pick(qint64 count) { return 1 + qint64(m_random() % count); }
    qint64 anyMessageId() { return pick(m_lastMessageId + 1); }
    qint64 anyAttachmentId() { return pick(m_lastAttachmentId + 1); }

    qint64 lastMessageId() const { return m_lastMessageId; }
    qint64 lastAttachmentId() const { return m_lastAttachmentId; }

private:
    Write writeUser();
    Write writeRoom();
    Write writeMembership();
    Write insertMessage();
    Write updateMessage();
    Write markRead();
    Write deleteMessage();
    Write insertAttachment();
    Write changeAttachment();
    Write writeTaskOrProperty();
    Write deleteInBulk();

    bool oneIn(int count) { return pick(count) == 1; }
    TextMessage someMessage();
    void fillProperties(TextMessage* message);

    std::mt19937 m_random;
    Storage* m_storage;
    qint64 m_lastMessageId = 0;
    qint64 m_lastAttachmentId = 0;
};
