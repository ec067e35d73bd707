// A scalable camera picture: a base layer and layers that refine it. A receiver with a poor connection gets
// only the first of them.
#pragma once

#include "serialization/Fields.h"

#include <QSize>

struct SvcVideoFrameLayer : Record<SvcVideoFrameLayer>
{
    QSize m_resolution;
    qint32 m_bitrate = 0;
    QByteArray m_data;

    FIELDS(m_resolution, m_bitrate, m_data)

    QString toString() const;
};

// The layers lie open in their frame: their number, then the fields of each.
template<>
struct WireItem<QList<SvcVideoFrameLayer>>
{
    static void write(ArgList& args, const QList<SvcVideoFrameLayer>& layers);
    static QList<SvcVideoFrameLayer> read(ArgReader& reader);
};

struct SvcVideoFrame : ListRecord<SvcVideoFrame>
{
    static constexpr Unreadable unreadable = Unreadable::LogsNothing;

    qint32 m_sequenceNumber = 0;
    bool m_isKeyFrame = false;
    QList<SvcVideoFrameLayer> m_layers;
    QSize m_originalSize; // of the picture that the camera took

    FIELDS(m_sequenceNumber, m_isKeyFrame, m_layers, m_originalSize)

    QString toString() const;
};
