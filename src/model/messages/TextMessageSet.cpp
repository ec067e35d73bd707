#include "model/messages/TextMessageSet.h"

#include <QDebug>

namespace {

template<class Iterator>
qsizetype countThatFits(Iterator first, Iterator last, qsizetype maxSize)
{
    qsizetype count = 0;
    for (; first != last; ++first, ++count) {
        maxSize -= first->serializedSize();
        if (maxSize < 0)
            break;
    }
    return count;
}

} // namespace

bool TextMessageSet::containsByTextMessageId(qint64 textMessageId) const
{
    const TextMessage* message = lookUp(textMessageId);
    return message && !message->isNull();
}

bool TextMessageSet::containsTextMessagesFromRoom(qint64 roomId) const
{
    return std::any_of(begin(), end(),
                       [roomId](const TextMessage& message) { return message.m_roomId == roomId; });
}

void TextMessageSet::cropByMaxSerializedSize(qsizetype maxSize, Keep keep)
{
    if (keep == Keep::Oldest)
        *this = mid(0, countThatFits(begin(), end(), maxSize));
    else
        *this = mid(size() - countThatFits(toList().crbegin(), toList().crend(), maxSize), -1);
}

QString TextMessageSet::toString() const
{
    return "QString TextMessageSet[" + logTextOfElements(*this) + "]";
}

void WireItem<TextMessagesThatFit>::write(ArgList& args, const TextMessagesThatFit& messages)
{
    TextMessageSet written = messages;
    written.cropByMaxSerializedSize();
    if (const qsizetype leftOut = messages.size() - written.size())
        qWarning() << leftOut << "TextMessages were not serialized due to buffer overflow.";
    WireItem<TextMessageSet>::write(args, written);
}

TextMessagesThatFit WireItem<TextMessagesThatFit>::read(ArgReader& reader)
{
    return WireItem<TextMessageSet>::read(reader);
}
