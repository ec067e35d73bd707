// A camera picture that is not scalable: every receiver gets it as it was sent.
#pragma once

#include "serialization/Fields.h"

#include <QSize>

class VideoCodingFormat : public EnumValue<VideoCodingFormat>
{
public:
    enum Value : qint8 { Undefined, H264, H265, VP9, AV1 };
    static constexpr const char* unknownNumberText = "Unexpected intValue:";
    static constexpr const char* unnamedValueText = "Unhandled case:";
    static constexpr EnumRow rows[] = {
        {Undefined, "Undefined"}, {H264, "H264"}, {H265, "H265"}, {VP9, "VP9"}, {AV1, "AV1"},
    };

    constexpr VideoCodingFormat(Value value = Undefined) : EnumValue(value) {}
};

struct TarnelVideoFrame : ListRecord<TarnelVideoFrame>
{
    static constexpr Unreadable unreadable = Unreadable::LogsNothing;

    VideoCodingFormat m_videoCodingFormat;
    QByteArray m_encodedData;
    qint32 m_streamIndex = -1;
    bool m_isKeyFrame = false;
    qint64 m_duration = 0;
    qint64 m_presentationTimestamp = -1;
    qint64 m_decompressionTimestamp = -1;
    QSize m_timestampsTimeBase; // the unit of the three times: two numbers that only clients interpret
    QByteArray m_auxiliaryData;

    FIELDS(m_videoCodingFormat, m_encodedData, m_streamIndex, m_isKeyFrame, m_duration,
           m_presentationTimestamp, m_decompressionTimestamp, m_timestampsTimeBase, m_auxiliaryData)

    QString toString() const;
};
