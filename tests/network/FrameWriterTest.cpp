#include "network/impl/FrameWriter.h"

#include "support/Test.h"

#include <QSslSocket>

TEST(FrameWriter, copiesNoFrameThatOthersHoldToo)
{
    QSslSocket socket;
    FrameWriter writer(&socket);
    const QByteArray events[] = {QByteArray(500, 'x'), QByteArray(500, 'y'), QByteArray(500, 'z')};
    for (const QByteArray& event : events)
        writer.append(event, FrameWriter::Kind::Event);

    for (const QByteArray& event : events)
        EXPECT_FALSE(event.isDetached());
    EXPECT_EQ(writer.backlogSize(), 1500);
}
