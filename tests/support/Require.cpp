#include "support/Require.h"

#include <QCoreApplication>
#include <QProcess>
#include <QRegularExpression>

#include <gtest/gtest.h>

#include <array>
#include <dlfcn.h>
#include <execinfo.h>

namespace {

struct Line
{
    QByteArray m_file;
    int m_number = 0;
};

const void* baseOf(const void* address)
{
    Dl_info info{};
    return dladdr(address, &info) ? info.dli_fbase : nullptr;
}

// Where this thread stands in the tests, innermost first, without the helpers in tests/support. Helpers call
// each other, so none of them could tell by its own caller. Reading the program's lines takes half a second.
QList<Line> linesOfTheTest()
{
    std::array<void*, 200> calls;
    const int count = backtrace(calls.data(), int(calls.size()));

    const void* program = baseOf(reinterpret_cast<const void*>(&linesOfTheTest));
    QStringList arguments{"--inlines", "--exe", QCoreApplication::applicationFilePath()};
    for (int i = 0; i < count; ++i) {
        // What stands on the stack is where a call returns to, which may be the next line.
        if (baseOf(calls[i]) == program)
            arguments += QString::number(quintptr(calls[i]) - quintptr(program) - 1, 16);
    }
    QProcess reader;
    reader.start("addr2line", arguments);
    reader.waitForFinished(/*msecs=*/-1);

    QList<Line> lines;
    const QRegularExpression ofATest(R"(.*/(tests/(?!support/)[^:]*):(\d+))");
    for (auto found = ofATest.globalMatch(reader.readAllStandardOutput()); found.hasNext();) {
        const QRegularExpressionMatch line = found.next();
        lines.append({line.captured(1).toUtf8(), line.captured(2).toInt()});
    }
    return lines;
}

} // namespace

void failTest(const QString& complaint)
{
    const QList<Line> lines = linesOfTheTest();
    const Line place = lines.value(0, {"unknown file"});
    std::string text = complaint.toStdString();
    for (const Line& caller : lines.mid(1))
        text += "\n    called at " + caller.m_file.toStdString() + ":" + std::to_string(caller.m_number);

    ADD_FAILURE_AT(place.m_file.constData(), place.m_number) << text;
    // GoogleTest knows by the class that the failure is reported already.
    throw testing::AssertionException(testing::TestPartResult(
        testing::TestPartResult::kFatalFailure, place.m_file.constData(), place.m_number, text.c_str()));
}
