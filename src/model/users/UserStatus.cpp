/*
 * Checks a requested change of status; an unknown number is logged and refused before the current
 * status is looked at.
 */
#include "model/users/UserStatus.h"

#include <QDebug>

bool UserStatus::isTransitionAllowed(UserStatus newStatus) const
{
    if (!isKnown(newStatus.value())) {
        qCritical() << "Unexpected newValue:" << int(newStatus.value());
        return false;
    }
    if (value() == DeletionInProgress)
        return newStatus == Suspended;
    return newStatus != *this;
}
