// The files of the web client that are built into the program, as a ZIP archive that is unpacked when the
// first of them is asked for.
#pragma once

#include <QMap>
#include <QString>

class WebClientSources
{
public:
    // The path begins with "/". Empty if there is no such file.
    QByteArray fileData(const QString& path);

private:
    QMap<QString, QByteArray> m_files;
};
