// The version of the server or of a client: major.minor.patch.build. A build number is the time of the
// build, yyMMddHH in UTC.
#pragma once

#include <QList>
#include <QString>

#include <array>
#include <compare>

class Version
{
public:
    Version() = default;
    Version(int majorVersion, int minorVersion, int patchNumber, int buildNumber);

    // One to four numbers with dots between them; missing ones are 0. Anything else is logged and gives null.
    static Version fromString(const QString& text);

    bool isNull() const { return m_isNull; }
    int majorVersion() const { return m_numbers[0]; }
    int minorVersion() const { return m_numbers[1]; }
    int patchNumber() const { return m_numbers[2]; }
    int buildNumber() const { return m_numbers[3]; }

    QList<int> toList() const;
    QString toMajorMinorPatchString() const;
    QString toMajorMinorPatchBuildString() const;

    // The null version counts as 0.0.0.0.
    bool operator==(const Version& other) const { return m_numbers == other.m_numbers; }
    std::strong_ordering operator<=>(const Version& other) const { return m_numbers <=> other.m_numbers; }

private:
    bool m_isNull = true;
    std::array<int, 4> m_numbers{};
};
