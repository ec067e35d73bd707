// Whatever is read as a setting, a record of a session or a media frame has a byte form that survives itself.
#include "model/health/TarnelServerHealth.h"
#include "model/media/AudioFrames.h"
#include "model/media/SvcVideoFrame.h"
#include "model/media/TarnelVideoFrame.h"
#include "model/sessions/UserSessionDiagnosticSettings.h"
#include "model/sessions/UserSessionInfo.h"
#include "model/sessions/UserSessionSnapshot.h"
#include "model/settings/ServerProperty.h"

#include "Fuzz.h"

namespace {

// WireItem reads from a list, so the bytes are wrapped as its single item first. The result is the
// byte form of whatever R made of them.
template<class R>
QByteArray rewritten(const QByteArray& bytes)
{
    ArgList item;
    item.appendByteArray(bytes);
    ArgReader reader(item);
    const R record = WireItem<R>::read(reader);
    // The text is not needed; the call only makes printing run on every record that was read.
    record.toString();
    return record.toByteArray();
}

// The input itself may differ from the first rewriting, since it can be any bytes. Only from then
// on must reading and writing change nothing.
template<class R>
void requireStable(const QByteArray& bytes)
{
    const QByteArray once = rewritten<R>(bytes);
    require(rewritten<R>(once) == once);
}

} // namespace

void fuzz(const QByteArray& bytes)
{
    for (const ServerPropertyType type : ServerPropertyType::all()) {
        const ServerProperty property = ServerProperty::fromTypeAndData(type, bytes);
        property.toString();
        // The property may hold other data than the input, so it is m_data that must give an equal
        // property.
        require(ServerProperty::fromTypeAndData(type, property.m_data) == property);
    }
    requireStable<UserSessionSnapshotProperties>(bytes);
    requireStable<UserSessionDiagnosticSettings>(bytes);
    requireStable<UserSessionInfo>(bytes);
    requireStable<TarnelServerHealth>(bytes);
    requireStable<TarnelAudioFrame>(bytes);
    requireStable<OldTarnelAudioFrame>(bytes);
    requireStable<TarnelVideoFrame>(bytes);
    requireStable<SvcVideoFrame>(bytes);
}
