// A bound on what a profile may hold, far above any real one. All users are kept in memory, and a user is
// sent whole: with a profile of megabytes he would be missing from the lists of all clients.
#pragma once

struct UserProperties;

inline constexpr char ProfileTooLargeText[] = "Profile is too large.";

// To be asked of every profile that comes from outside. One that is stored already stays as it is.
bool isProfileTooLarge(const UserProperties& properties);
