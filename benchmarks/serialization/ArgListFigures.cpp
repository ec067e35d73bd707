/*
 * Times the argument list's byte format in two ways: a small body written and read back beside a
 * copy of its values, and a megabyte of mixed items parsed beside a walk that merely steps over
 * them.
 */
#include "Figure.h"
#include "serialization/ArgReader.h"

namespace {

struct Body
{
    qint32 requestId = 0;
    qint64 roomId = 0;
    QString text;
    QByteArray bytes;
};

Body buildBody()
{
    // The constructor with pointer and size copies the bytes; returning hundred itself would just
    // share them.
    static const QByteArray hundred(100, 'x');
    return {7, 42, QString::fromUtf8(hundred), QByteArray(hundred.constData(), hundred.size())};
}

// Steps from item to item, knowing only the types that are there and checking nothing.
qint64 plainWalk(const QByteArray& bytes)
{
    // A step is one byte for the type plus the value: 1 + 4 for Int32, 1 + 8 for Int64. The
    // remaining types have a length of four bytes first, so a byte array of 10 steps 5 + 10 = 15.
    qint64 count = 0;
    for (const char* at = bytes.cbegin(); at < bytes.cend(); ++count) {
        if (*at == ArgType::Int32)
            at += 5;
        else if (*at == ArgType::Int64)
            at += 9;
        else if (*at == ArgType::Bool)
            at += 2;
        else
            at += 5 + qFromLittleEndian<qint32>(at + 1);
    }
    return count;
}

} // namespace

FIGURE(serialization, typicalBody)
{
    const auto throughList = [] {
        const Body body = buildBody();
        ArgList args;
        args.appendInt32(body.requestId);
        args.appendInt64(body.roomId);
        args.appendString(body.text);
        args.appendByteArray(body.bytes);
        ArgReader reader(args.data());
        // Braces fix the evaluation from left to right, so the reads come in the order of the
        // appends; between parentheses the order would be open.
        keep(Body{reader.nextInt32(), reader.nextInt64(), reader.nextString(), reader.nextByteArray()});
    };
    const auto copied = [] {
        const Body body = buildBody();
        keep(Body{body.requestId, body.roomId, QString(body.text.constData(), body.text.size()),
                  QByteArray(body.bytes.constData(), body.bytes.size())});
    };
    report("a typical body written and read, beside a copy of its values", timeBoth(throughList, copied),
           atMost(2.5));
}

FIGURE(serialization, parse)
{
    ArgList args;
    for (int i = 0; args.data().size() < 1024 * 1024; ++i) {
        args.appendInt32(i);
        args.appendInt64(i);
        args.appendBool(true);
        args.appendString(QString(i % 40, 'x'));
        args.appendByteArray(QByteArray(i % 24, 'y'));
    }
    const QByteArray bytes = args.data();
    const Times times =
        timeBoth([&] { keep(ArgList::fromByteArray(bytes, &args)); }, [&] { keep(plainWalk(bytes)); });

    const double megabytes = double(bytes.size()) / 1e6;
    const double speed = megabytes / times.seconds;
    const double walkSpeed = megabytes / times.baselineSeconds;
    // The limit is half the walk's speed, or 500 MB/s where that is less: a walk at 2,000 MB/s
    // asks for 0.25, one at 800 for 0.5.
    report("1 MiB of mixed items checked, beside a plain walk", speed, walkSpeed, "MB/s",
           atLeast(std::min(0.5, 500 / walkSpeed)));
}
