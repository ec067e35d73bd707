#include "support/main/QtHandOvers.h"

#include <QCoreApplication>
#include <QTemporaryDir>

#include <gmock/gmock.h>

int main(int argc, char** argv)
{
    testing::InitGoogleMock(&argc, argv);
    explainQtToThreadSanitizer();

    // Logs and crash reports go to the user's application data; those of a test must not.
    const QTemporaryDir applicationData;
    qputenv("XDG_DATA_HOME", applicationData.path().toLocal8Bit());

    // Who starts a test by hand sees soon that it fails. CMakePresets.json has more patience, for a busy
    // machine.
    if (!qEnvironmentVariableIsSet("TARNEL_TEST_PATIENCE_MS"))
        qputenv("TARNEL_TEST_PATIENCE_MS", "10000");

    const QCoreApplication application(argc, argv);
    return RUN_ALL_TESTS();
}
