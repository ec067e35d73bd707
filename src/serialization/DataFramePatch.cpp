#include "serialization/DataFramePatch.h"

#include "serialization/DataFrame.h"

#include <QtEndian>

namespace {

// The checksum is a polynomial in the bytes: each counts so much more as it has so many behind it.
quint32 weightBefore(qsizetype byteCount)
{
    static const quint32 beforeOne = DataFrame::checksum(QByteArray("\1\0", 2));
    quint32 weight = 1;
    for (quint32 power = beforeOne; byteCount > 0; byteCount /= 2, power *= power)
        weight *= byteCount % 2 ? power : 1;
    return weight;
}

} // namespace

QByteArray patchedDataFrame(QByteArray frame, qsizetype offset, const QByteArray& patch)
{
    const qsizetype begin = DataFrame::HeaderSize + offset;
    const quint32 change =
        quint32(DataFrame::checksum(patch)) - quint32(DataFrame::checksum(frame.sliced(begin, patch.size())));
    std::ranges::copy(patch, frame.begin() + begin);

    char* sum = frame.data() + DataFrame::HeaderSize - sizeof(quint32);
    qToLittleEndian(
        qFromLittleEndian<quint32>(sum) + change * weightBefore(frame.size() - begin - patch.size()), sum);
    return frame;
}
