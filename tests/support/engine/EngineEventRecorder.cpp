/*
 * Listens to an engine's event signal and keeps each recorded event in two forms: a short text
 * line and a typed copy. The event list macro expands to one visit per recorded type, which leads
 * from the general event to record() with the concrete one. Taking the lines empties them, while
 * the copies stay, the latest of each type.
 */
#include "support/engine/EngineEventRecorder.h"

#include "engine/Engine.h"

namespace {

template<class Event>
QList<qint64> idsOf([[maybe_unused]] const Event& event)
{
    // Each line below compiles to nothing unless the event has that accessor. The order is fixed:
    // an event with userId() 2 and roomId() 1 gives "2 1".
    QList<qint64> ids;
    // clang-format off
#define APPEND_IF_THERE(expression) if constexpr (requires { event.expression; }) ids.append(event.expression)
    // clang-format on
    APPEND_IF_THERE(userId());
    APPEND_IF_THERE(user().m_userId);
    APPEND_IF_THERE(roomId());
    APPEND_IF_THERE(textMessage().m_textMessageId);
    APPEND_IF_THERE(textMessages().ids().toList());
    APPEND_IF_THERE(attachmentId());
    APPEND_IF_THERE(attachment().m_attachmentId);
    APPEND_IF_THERE(deletedAttachmentUploadTask().m_attachmentId);
    APPEND_IF_THERE(deletedAttachmentDownloadTask().m_attachmentId);
    return ids;
}

} // namespace

template<class Event>
void EngineEventRecorder::record(const Event& event)
{
    QString summary = event.type().name().remove("EngineEvent");
    for (const qint64 id : idsOf(event))
        summary += ' ' + QString::number(id);
    m_summaries.append(summary);
    m_lastByType[Event::Type] = event;
}

EngineEventRecorder::EngineEventRecorder(const Engine* engine)
{
#define RECORD(code, Name) visit(event, [this](const Name& event) { record(event); });
#define SKIP(code, Name)
    // With the recorder as context the connection ends when it is destroyed, so the engine may
    // outlive it.
    connect(engine, &Engine::engineEvent, this,
            [this](const EngineEvent& event) { ENGINE_EVENT_TYPES(RECORD, SKIP) });
}
