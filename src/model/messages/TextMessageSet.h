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

// For the one answer that may leave out the newest messages of a set, with a warning: whoever asks for
// messages by their ids asks again for those that are missing.
class TextMessagesThatFit : public TextMessageSet
{
public:
    TextMessagesThatFit() = default;
    TextMessagesThatFit(const TextMessageSet& messages) : TextMessageSet(messages) {}
};

template<>
struct WireItem<TextMessagesThatFit>
{
    static void write(ArgList& args, const TextMessagesThatFit& messages);
    static TextMessagesThatFit read(ArgReader& reader);
};
