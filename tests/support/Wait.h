#pragma once

#include <functional>

// How long to wait for what should come: only a test that fails takes so long. Two minutes, or what the
// environment variable TARNEL_TEST_PATIENCE_MS says.
int patienceMs();

// Runs the event loop, deferred deletions included, until the condition holds. False when the time is up.
[[nodiscard]] bool waitUntil(const std::function<bool()>& condition, int timeoutMs = patienceMs());

// One pass of the event loop: zero-delay timers, queued calls, deferred deletions.
void runPendingEvents();
