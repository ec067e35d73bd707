// The grades of a password. No rating gives Unacceptable.
#pragma once

#include "common/EnumValue.h"

class PasswordStrength : public EnumValue<PasswordStrength>
{
public:
    enum Value : qint8 { Unacceptable, VeryWeak, Weak, Reasonable, Strong, VeryStrong };

    // clang-format off
    static constexpr TranslatedEnumRow rows[] = {
        {{Unacceptable, "Unacceptable"},
         {"Unzulässig schwach", "Unacceptably weak", "Inaceptablemente débil", "Beaucoup trop faible",
          "Elfogadhatatlanul gyenge", "Inacceptabil de slabă", "Недопустимо слабый",
          "Kabul edilemeyecek kadar zayıf", "Неприпустимо слабкий", "弱得无法接受"}},
        {{VeryWeak, "VeryWeak"},
         {"Sehr schwach", "Very weak", "Muy débil", "Très faible", "Nagyon gyenge",
          "Foarte slabă", "Очень слабый", "Çok zayıf", "Дуже слабкий", "很弱"}},
        {{Weak, "Weak"},
         {"Schwach", "Weak", "Débil", "Faible", "Gyenge", "Slabă", "Слабый", "Zayıf", "Слабкий", "弱"}},
        {{Reasonable, "Reasonable"},
         {"Mittel", "Moderate", "Moderada", "Moyen", "Közepes", "Medie", "Средний", "Orta", "Середній", "中等"}},
        {{Strong, "Strong"},
         {"Stark", "Strong", "Fuerte", "Fort", "Erős", "Puternică", "Надёжный", "Güçlü", "Надійний", "强"}},
        {{VeryStrong, "VeryStrong"},
         {"Sehr stark", "Very strong", "Muy fuerte", "Très fort", "Nagyon erős",
          "Foarte puternică", "Очень надёжный", "Çok güçlü", "Дуже надійний", "很强"}},
    };
    // clang-format on

    PasswordStrength(Value value = Unacceptable) : EnumValue(value) {}

    // From red to green, as "#rrggbb".
    QString colorName() const
    {
        static constexpr const char* colors[] = {"#ff0000", "#ff8000", "#ffb000",
                                                 "#d8d800", "#a8f000", "#00e000"};
        return value() >= Unacceptable && value() <= VeryStrong ? colors[value()] : "";
    }
};
