// The execution monitor's callback that hands a crash report to the application logger, which makes a file
// of it.
#pragma once

class QString;

class CoreCrashReporter
{
public:
    static void onCrashReport(const QString& report);
};
