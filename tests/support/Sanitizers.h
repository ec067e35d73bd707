#pragma once

// Whether this is the build with the address and undefined-behaviour sanitizers.
#ifdef __SANITIZE_ADDRESS__
inline constexpr bool IsSanitized = true;
#else
inline constexpr bool IsSanitized = false;
#endif
