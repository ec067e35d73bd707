// Rates a password by its length and the kinds of characters in it. It knows no dictionary.
#pragma once

#include "common/validators/PasswordStrength.h"

namespace PasswordValidationMath {

// In bits. A run of equal characters counts as one. Minus infinity if no character is printable ASCII.
double passwordEntropy(const QString& password);

// One grade for every 15 bits, VeryWeak at least.
PasswordStrength passwordStrength(const QString& password);

} // namespace PasswordValidationMath
