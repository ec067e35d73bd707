// A frame that is read stood in the stream just so.
#include "serialization/DataFrame.h"

#include "Fuzz.h"

void fuzz(const QByteArray& bytes)
{
    // Qt does the search, out of the fuzzer's sight: it would never guess the signature.
    const QByteArray stream = QByteArray(bytes).replace('Q', DataFrame::DataFrameSignature);

    QByteArray buffer = stream;
    for (qsizetype sizeBefore = -1; buffer.size() != sizeBefore;) {
        sizeBefore = buffer.size();
        const DataFrame frame = DataFrame::readFrom(&buffer, DataFrame::MaxPayloadSize);
        require(stream.endsWith(frame.isNull() ? buffer : frame.toByteArray() + buffer));
    }
}
