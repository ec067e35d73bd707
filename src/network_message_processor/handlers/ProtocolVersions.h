// The versions of the binary protocol that this server speaks.
#pragma once

#include <QtGlobal>

namespace handlers {

inline constexpr qint16 MinProtocolVersion = 21;
inline constexpr qint16 MaxProtocolVersion = 21;

} // namespace handlers
