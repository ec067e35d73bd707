#include <QCoreApplication>
#include <QTemporaryDir>

#include <gmock/gmock.h>

int main(int argc, char** argv)
{
    testing::InitGoogleMock(&argc, argv);

    // Logs and crash reports go to the user's application data; those of a test must not.
    const QTemporaryDir applicationData;
    qputenv("XDG_DATA_HOME", applicationData.path().toLocal8Bit());

    const QCoreApplication application(argc, argv);
    return RUN_ALL_TESTS();
}
