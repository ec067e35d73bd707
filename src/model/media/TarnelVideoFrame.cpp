#include "model/media/TarnelVideoFrame.h"

QString TarnelVideoFrame::toString() const
{
    return ToStringHelper::forMethod(Q_FUNC_INFO)
        .append(LOG_PAIR(m_videoCodingFormat.name()))
        .append(LOG_PAIR(m_encodedData.size()))
        .append(LOG_PAIR(m_streamIndex))
        .append(LOG_PAIR(m_isKeyFrame))
        .append(LOG_PAIR(m_duration))
        .append(LOG_PAIR(m_presentationTimestamp))
        .append(LOG_PAIR(m_decompressionTimestamp))
        .append(LOG_PAIR(m_timestampsTimeBase))
        .append(LOG_PAIR(m_auxiliaryData.size()))
        .toString();
}
