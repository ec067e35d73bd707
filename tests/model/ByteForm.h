// Checks of a record against bytes that a test has written out by hand.
#pragma once

#include "support/LogCapture.h"
#include "support/Test.h"

#include <optional>
#include <source_location>

// What either form of fromByteArray makes of the bytes; nothing if it refuses them.
template<class R>
std::optional<R> readRecord(const QByteArray& bytes)
{
    if constexpr (requires(R record) { R::fromByteArray(bytes, &record); }) {
        R record;
        return R::fromByteArray(bytes, &record) ? std::optional(record) : std::nullopt;
    } else {
        return R::fromByteArray(bytes);
    }
}

template<class R>
void expectRead(const QByteArray& bytes, const R& expected, const QStringList& logLines = {},
                std::source_location at = std::source_location::current())
{
    const testing::ScopedTrace trace(at.file_name(), int(at.line()), "");
    LogCapture log;
    EXPECT_EQ(readRecord<R>(bytes), expected);
    EXPECT_EQ(log.take(), logLines);
}

template<class R>
void expectRefused(const QByteArray& bytes, const QStringList& logLines = {},
                   std::source_location at = std::source_location::current())
{
    const testing::ScopedTrace trace(at.file_name(), int(at.line()), "");
    LogCapture log;
    EXPECT_EQ(readRecord<R>(bytes), std::nullopt);
    EXPECT_EQ(log.take(), logLines);
}

// The record writes exactly these bytes, and they read back as the record without a log line.
template<class R>
void expectByteForm(const R& record, const QByteArray& bytes,
                    std::source_location at = std::source_location::current())
{
    const testing::ScopedTrace trace(at.file_name(), int(at.line()), "");
    EXPECT_EQ(record.toByteArray(), bytes);
    expectRead(bytes, record, {}, at);
}

// The log line of a reader that has missed an item.
inline QString cannotRead(const char* type, int index)
{
    return QString("\"Cannot read %1 by index %2\"").arg(type).arg(index);
}
