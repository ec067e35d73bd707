// The server, with a first event whose handling fails in the database layer and a second one that quits.
#include "app/TarnelServerApp.h"
#include "common/DataLayerException.h"
#include "common/Version.h"

#include <QTimer>

int main(int argc, char** argv)
{
    TarnelServerApp application(argc, argv, Version());
    QTimer::singleShot(0, &application, [] { throw DataLayerException("here", "disk full"); });
    QTimer::singleShot(0, &application, [] { QCoreApplication::exit(42); });
    return TarnelServerApp::exec();
}
