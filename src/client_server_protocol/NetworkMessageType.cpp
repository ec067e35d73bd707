#include "client_server_protocol/NetworkMessageType.h"

namespace client_server_protocol {

bool NetworkMessageType::isCompressionWorthIt() const
{
    switch (value()) {
    case UserPictureResponse:
    case UserPictureChangedEvent:
    case SetUserPictureRequest:
    case UserThumbnailsResponse:
    case CameraSnapshotBroadcast:
    case SendScreenVideoFrameRequest:
    case ScreenVideoFrameEvent:
    case TransmitVideoFrameRequest:
    case VideoFrameEvent:
    case TransmitSvcVideoFrameRequest:
    case SvcVideoFrameEvent:
    case TransmitAudioFrameCommand:
    case AudioFrameEvent:
    case TransmitOpusFrameCommand:
    case OpusFrameEvent:
        return false;
    default:
        return true;
    }
}

const FlatSet<qint16>& NetworkMessageType::all()
{
    static const FlatSet<qint16> codes = [] {
        QList<qint16> list;
        for (const EnumRow& row : rows)
            list.append(row.number);
        return FlatSet<qint16>(list);
    }();
    return codes;
}

} // namespace client_server_protocol
