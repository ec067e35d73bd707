#include "common/validators/PasswordValidationMath.h"

#include "common/StringUtil.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double bitsPerGrade = 15;

constexpr QLatin1String characterClasses[] = {
    QLatin1String("0123456789"),
    QLatin1String("ABCDEFGHIJKLMNOPQRSTUVWXYZ"),
    QLatin1String("abcdefghijklmnopqrstuvwxyz"),
    QLatin1String(R"(!"#$%&'()*+,-./:;<=>?@[\]^_`{|}~)"),
};

} // namespace

double PasswordValidationMath::passwordEntropy(const QString& password)
{
    if (password.isEmpty())
        return 0;

    QString collapsed = password;
    const qsizetype length = std::ranges::unique(collapsed).begin() - collapsed.begin();

    qsizetype alphabetSize = 0;
    for (const QLatin1String characters : characterClasses) {
        if (StringUtil::containsAnyOfChars(password, characters))
            alphabetSize += characters.size();
    }
    return double(length) * std::log2(double(alphabetSize));
}

PasswordStrength PasswordValidationMath::passwordStrength(const QString& password)
{
    const double grade =
        std::clamp<double>(passwordEntropy(password) / bitsPerGrade, int(PasswordStrength::VeryWeak),
                           int(PasswordStrength::VeryStrong));
    return PasswordStrength::fromInt(int(grade));
}
