// Holds what a user has switched on at the intercom against what he may use.
#pragma once

#include "model/sessions/UserIntercomSummary.h"

class Engine;

namespace IntercomPermissionUtil {

// Each of the four sets keeps the rooms in which the summary's user has that right. Null stays null.
UserIntercomSummary removeNonGrantedIntercomSummary(const Engine* engine, const UserIntercomSummary& summary);

// The same after a change that concerns one room only: a user may have the intercom on in thousands.
UserIntercomSummary removeRoomUnlessGranted(const Engine* engine, const UserIntercomSummary& summary,
                                            qint64 roomId);

} // namespace IntercomPermissionUtil
