/*
 * Holds the events that wait for one receiver and hands them out as WebSocket frames, a portion at
 * a time. While little waits, events are simply queued; once he is behind, an update takes the
 * place of the waiting event about the same message or room, so the queue holds its latest state
 * only once. Places are counted from the first event ever queued, so they stay valid while the
 * front is taken away. An event that has been taken is sent to its end before the next one.
 */
#include "http_request_processor/web_socket/Outbox.h"

#include <QtEndian>

namespace {

// With more waiting he is behind. It takes hundreds of usual events, or two long ones.
constexpr qint64 MaxWeightInStep = 256 << 10;
// Caps a single event below the limit, so that one long event does not put him behind: one of 1 MB
// weighs 160 KB, two weigh 320 KB, which is more than 256 KB.
constexpr qint64 MaxWeightOfOne = 160 << 10;

qint64 weightOf(const JsonEvent& event)
{
    return std::min(event.size(), MaxWeightOfOne);
}

constexpr qsizetype FrameSize = 512 << 10;
// Portions of a text start at multiples of PortionSize. So one starts exactly at each frame
// boundary, where the header is due, and none crosses it.
static_assert(FrameSize % Outbox::PortionSize == 0);

template<class Size>
QByteArray bigEndian(qsizetype size)
{
    QByteArray bytes(sizeof(Size), Qt::Uninitialized);
    qToBigEndian(Size(size), bytes.data());
    return bytes;
}

// A text of 1,200,000 bytes goes out in frames of 524288, 524288 and 151424 bytes, whose first
// bytes are 0x01, 0x00 and 0x80. A text of 300 bytes is one frame that begins with 0x81, 126,
// 0x01, 0x2C.
QByteArray frameHeader(qsizetype position, qsizetype textSize)
{
    constexpr char Continuation = 0, Text = 1, Last = char(0x80);
    const qsizetype size = std::min(textSize - position, FrameSize);
    const char first = char((position == 0 ? Text : Continuation) | (position + size == textSize ? Last : 0));
    if (size < 126)
        return QByteArray{1, first} + char(size);
    if (size <= 0xffff)
        return QByteArray{1, first} + char(126) + bigEndian<quint16>(size);
    return QByteArray{1, first} + char(127) + bigEndian<quint64>(size);
}

} // namespace

void Outbox::add(const SharedJsonEvent& event)
{
    if (m_waitingWeight <= MaxWeightInStep)
        return append(event);
    if (!event->showsSeveral())
        return replaceOrAppend(event);
    for (const SharedJsonEvent& part : event->parts())
        replaceOrAppend(part);
}

void Outbox::replaceOrAppend(const SharedJsonEvent& event)
{
    const auto place = m_placeBySubject.constFind(event->subject());
    if (!event->isUpdate() || place == m_placeBySubject.constEnd())
        return append(event);
    // With 5 events taken, place 7 is index 2. The old event is counted out and the new one in, as
    // their sizes may differ.
    SharedJsonEvent& waiting = m_waiting[*place - m_takenCount];
    count(*waiting, -1);
    waiting = event->inPlaceOf(*waiting);
    count(*waiting, 1);
}

// Suppose message 5 waits alone and an event with messages 5 and 6 follows. If a later update of 5
// went into the first place, the older state in the joint event would arrive last, so all places
// are forgotten.
void Outbox::append(const SharedJsonEvent& event)
{
    // What waits before this event must not become newer than it.
    if (event->showsSeveral())
        m_placeBySubject.clear();
    else if (event->subject().m_id != 0)
        m_placeBySubject.insert(event->subject(), m_takenCount + m_waiting.size());
    m_waiting.push_back(event);
    count(*event, 1);
}

void Outbox::count(const JsonEvent& event, int sign)
{
    m_waitingSize += sign * event.size();
    m_waitingWeight += sign * weightOf(event);
}

// Takes up only events whose place is below `lastEvent`, but finishes one already begun. The
// result can be longer than PortionSize, as a last piece is added whole; it is empty if there is
// nothing to send or the text is still being made.
QByteArray Outbox::takePortion(quint64 lastEvent)
{
    QByteArray portion;
    while (portion.size() < PortionSize) {
        if (!m_current && !m_waiting.empty() && m_takenCount < lastEvent)
            takeNext();
        if (!m_current || !m_current->hasText())
            break;

        const QByteArray& text = m_current->text();
        if (m_position % FrameSize == 0)
            portion += frameHeader(m_position, text.size());
        const qsizetype size = std::min(text.size() - m_position, PortionSize);
        portion += QByteArrayView(text).sliced(m_position, size);
        m_position += size;
        if (m_position == text.size()) {
            m_current.reset();
            m_position = 0;
        }
    }
    return portion;
}

// From now on it keeps its content. So an event that changes all the time is sent all the same.
void Outbox::takeNext()
{
    m_current = std::move(m_waiting.front());
    m_waiting.pop_front();
    count(*m_current, -1);
    const quint64 place = m_takenCount++;
    const auto known = m_placeBySubject.constFind(m_current->subject());
    // The subject may have been queued again since; that later place must stay known.
    if (known != m_placeBySubject.constEnd() && *known == place)
        m_placeBySubject.erase(known);
    m_current->makeText(m_whenTextIsMade);
}
