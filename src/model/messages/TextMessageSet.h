// Messages, ascending by id, which is the order in which they were written.
#pragma once

#include "model/EntitySet.h"
#include "model/messages/TextMessage.h"

class TextMessageSet : public EntitySet<TextMessage>
{
public:
    // Nine tenths of a frame. The rest is left for what a response carries beside the messages.
    static constexpr qsizetype MaxSerializedSize = 7'549'747;

    enum class Keep { Oldest, Newest };

    using EntitySet::EntitySet;
    explicit TextMessageSet(const TextMessage& message) { insert(message); }

    TextMessage findByTextMessageId(qint64 textMessageId) const { return find(textMessageId); }
    bool containsByTextMessageId(qint64 textMessageId) const;
    bool containsTextMessagesFromRoom(qint64 roomId) const;
    FlatSet<qint64> textMessageIds() const { return ids(); }
    TextMessageSet mid(qint64 position, qint64 length) const { return toList().mid(position, length); }

    // Keeps the longest unbroken run from one end whose bytes fit.
    void cropByMaxSerializedSize(qsizetype maxSize = MaxSerializedSize, Keep keep = Keep::Oldest);

    QString toString() const;
};

// A larger frame would be dropped by its receiver. So the newest messages of a set that is too large are left
// out, with a warning; whoever would rather do without others crops the set beforehand.
template<>
struct WireItem<TextMessageSet>
{
    static void write(ArgList& args, const TextMessageSet& messages);
    static TextMessageSet read(ArgReader& reader);
};
