#include "model/media/SvcVideoFrame.h"

QString SvcVideoFrameLayer::toString() const
{
    return ToStringHelper::forMethod(Q_FUNC_INFO)
        .append(LOG_PAIR(m_resolution))
        .append(LOG_PAIR(m_bitrate))
        .append(LOG_PAIR(m_data.size()))
        .toString();
}

void WireItem<QList<SvcVideoFrameLayer>>::write(ArgList& args, const QList<SvcVideoFrameLayer>& layers)
{
    args.appendInt32(qint32(layers.size()));
    for (const SvcVideoFrameLayer& layer : layers)
        writeFields(args, layer);
}

QList<SvcVideoFrameLayer> WireItem<QList<SvcVideoFrameLayer>>::read(ArgReader& reader)
{
    // The count is the sender's word, so nothing is reserved for it.
    QList<SvcVideoFrameLayer> layers;
    for (qint32 count = reader.nextInt32(); count > 0 && reader.afford(sizeof(SvcVideoFrameLayer)); --count)
        readFields(reader, layers.emplaceBack());
    return layers;
}

QString SvcVideoFrame::toString() const
{
    return ToStringHelper::forMethod(Q_FUNC_INFO)
        .append(LOG_PAIR(m_sequenceNumber))
        .append(LOG_PAIR(m_isKeyFrame))
        .append(LOG_PAIR(m_layers.size()))
        .append(LOG_PAIR(m_originalSize))
        .toString();
}
