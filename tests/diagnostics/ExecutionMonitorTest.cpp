#include "diagnostics/ExecutionMonitor.h"
#include "diagnostics/StackWalker.h"
#include "support/LogCapture.h"
#include "support/Program.h"
#include "support/Test.h"

#include <QCoreApplication>

#include <thread>

using namespace testing;

TEST(ExecutionMonitor, turnsExceptionsIntoLogLinesAndAFailure)
{
    LogCapture log;
    EXPECT_EQ(ExecutionMonitor::execute([] {}), 0);
    EXPECT_EQ(ExecutionMonitor::execute([] { throw std::runtime_error("disk on fire"); }), 1);
    EXPECT_EQ(ExecutionMonitor::execute([] { throw 42; }), 1);
    EXPECT_THAT(log.take(QtCriticalMsg),
                ElementsAre("std::exception:  disk on fire", "Unexpected exception"));
}

TEST(ExecutionMonitor, letsAThreadBeEnded)
{
    LogCapture log;
    bool hasReturned = false;
    std::thread([&] {
        ExecutionMonitor::execute([] { pthread_exit(nullptr); });
        hasReturned = true;
    }).join();
    EXPECT_FALSE(hasReturned);
    EXPECT_THAT(log.take(), ElementsAre("Forced unwinding exception from glib"));
}

TEST(StackWalker, beginsAtItsCaller)
{
    const QList<StackFrame> frames = StackWalker::walkStack(0, 100);
    ASSERT_GE(frames.size(), 2);
    EXPECT_EQ(frames[0].displayText(), "diagnostics_tests - StackWalker_beginsAtItsCaller_Test::TestBody()");
    EXPECT_EQ(StackWalker::walkStack(1, 100).first().m_address, frames[1].m_address);
    EXPECT_EQ(StackWalker::dumpStack(0, 100).section('\n', 0, 0), frames[0].displayText());
    EXPECT_THAT(ExecutionMonitor::dumpStack(0, 100).toStdString(),
                StartsWith("diagnostics_tests - ExecutionMonitor::dumpStack(int, int)\n"));
}

TEST(StackWalker, givesNothingOutsideTheStack)
{
    EXPECT_THAT(StackWalker::walkStack(0, 0), IsEmpty());
    EXPECT_THAT(StackWalker::walkStack(0, -1), IsEmpty());
    EXPECT_EQ(StackWalker::dumpStack(5000, INT_MAX), "");
}

TEST(StackWalker, givesAFunctionWithoutAnExportedNameAsAddr2lineTakesIt)
{
    static const auto unexported = []() __attribute__((noinline))
    {
        return StackWalker::walkStack(0, 100).first();
    };
    const StackFrame frame = unexported();
    const QString offset = "0x" + QString::number(frame.m_offsetInModule, 16);
    EXPECT_EQ(frame.displayText(), "diagnostics_tests - +" + offset + "()");

    Program addr2line("addr2line", {"-e", QCoreApplication::applicationFilePath(), "-i", offset});
    ASSERT_EQ(addr2line.waitForExit(), 0);
    EXPECT_TRUE(addr2line.output().contains("ExecutionMonitorTest.cpp:"));
}

TEST(StackFrame, showsWhatIsKnown)
{
    const auto* low = reinterpret_cast<const void*>(0xabc);
    const auto* high = reinterpret_cast<const void*>(0x1'0000'0abc);
    EXPECT_EQ(StackFrame(low, "", "").displayText(), "0x00000abc()");
    EXPECT_EQ(StackFrame(high, "", "libc.so.6").displayText(), "libc.so.6 - 0x0000000100000abc()");
    EXPECT_EQ(StackFrame(low, "f()", "m", "f.cpp", 7).displayText(), "m - f(), line: 7");

    EXPECT_EQ(StackFrame().toString(), "StackFrame[Null]");
    EXPECT_EQ(StackFrame(low, "f()", "").toString(),
              R"x(StackFrame[m_address=0x00000abc, m_functionName="f()", m_moduleName="", )x"
              R"x(m_sourceFileName="", m_sourceLineNumber=0])x");
}
