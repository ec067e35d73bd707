// How the network cuts a stream changes neither its protocol nor its frames.
#include "Fuzz.h"
#include "network/impl/FrameReader.h"
#include "network/impl/Protocol.h"

#include <QByteArrayList>

namespace {

QByteArrayList payloadsWhenCutEvery(qsizetype size, const QByteArray& bytes)
{
    QByteArrayList payloads;
    FrameReader reader;
    for (qsizetype at = 0; at < bytes.size(); at += size) {
        reader.append(bytes.mid(at, size));
        // Takes out every finished frame before the next piece is added; a null frame means that
        // more bytes are needed.
        for (DataFrame frame; !(frame = reader.takeFrame()).isNull();)
            payloads.append(frame.data());
    }
    return payloads;
}

} // namespace

void fuzz(const QByteArray& input)
{
    const QByteArray bytes = QByteArray(input).replace('Q', DataFrame::DataFrameSignature);

    // Shows at most the first half, so 5 of 10 bytes or fewer. An undecided answer may still
    // change, but a decided one must hold for the whole.
    const Protocol early = recogniseProtocol(bytes.first(qMin(bytes.size() / 2, MaxUndecidedHeaderSize)));
    require(early == Protocol::Undefined || early == recogniseProtocol(bytes));
    require(payloadsWhenCutEvery(7, bytes) == payloadsWhenCutEvery(bytes.size(), bytes));
}
