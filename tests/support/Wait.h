#pragma once

#include <functional>

// Runs the event loop, deferred deletions included, until the condition holds. False when the time is up.
// The limit is generous, since it only passes when a test fails.
[[nodiscard]] bool waitUntil(const std::function<bool()>& condition, int timeoutMs = 120'000);

// One pass of the event loop: zero-delay timers, queued calls, deferred deletions.
void runPendingEvents();
