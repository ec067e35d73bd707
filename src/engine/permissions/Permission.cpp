/*
 * Builds the sentence for a client, adding a full stop only where none ends it.
 */
#include "engine/permissions/Permission.h"

QString Permission::displayText() const
{
    QString text = m_isGranted ? "Permission granted" : "Permission denied";
    if (!m_denialReason.isEmpty())
        text += ": " + m_denialReason;
    return text.endsWith('.') ? text : text + '.';
}
