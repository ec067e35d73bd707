#include "common/Version.h"

#include "common/Scalars.h"

#include <QDebug>

Version::Version(int majorVersion, int minorVersion, int patchNumber, int buildNumber)
    : m_isNull(false),
      m_numbers{majorVersion, minorVersion, patchNumber, buildNumber}
{
}

Version Version::fromString(const QString& text)
{
    Version version(0, 0, 0, 0);
    std::size_t index = 0;
    for (const QStringView part : text.tokenize(u'.')) {
        if (index == version.m_numbers.size()
            || !Scalars::fromString(part.trimmed().toString(), &version.m_numbers[index++])) {
            qCritical() << "Invalid version format:" << text;
            return {};
        }
    }
    return version;
}

QList<int> Version::toList() const
{
    return {m_numbers.begin(), m_numbers.end()};
}

QString Version::toMajorMinorPatchString() const
{
    return QString("%1.%2.%3").arg(majorVersion()).arg(minorVersion()).arg(patchNumber());
}

QString Version::toMajorMinorPatchBuildString() const
{
    return toMajorMinorPatchString() + u'.' + QString::number(buildNumber());
}
