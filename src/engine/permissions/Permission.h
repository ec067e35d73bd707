// The answer to "may this user do this now?": granted, or denied with a reason, which may be empty.
#pragma once

#include <QString>

class [[nodiscard]] Permission
{
public:
    static Permission granted() { return Permission(true, QString()); }
    static Permission denied(QString reason = QString()) { return Permission(false, std::move(reason)); }
    static Permission grantedIf(bool isGranted) { return Permission(isGranted, QString()); }

    bool isGranted() const { return m_isGranted; }
    bool isDenied() const { return !m_isGranted; }
    const QString& denialReason() const { return m_denialReason; }

    // What a client is told: "Permission denied." or "Permission denied: Admin rights required."
    QString displayText() const;

    bool operator==(const Permission& other) const = default;

private:
    Permission(bool isGranted, QString denialReason)
        : m_isGranted(isGranted),
          m_denialReason(std::move(denialReason))
    {
    }

    bool m_isGranted;
    QString m_denialReason;
};
