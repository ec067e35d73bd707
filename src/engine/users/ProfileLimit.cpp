#include "engine/users/ProfileLimit.h"

#include "model/users/UserProperties.h"

namespace {

// In UTF-16 code units. An entry of a list costs something even if it is empty.
constexpr qsizetype MaxProfileLength = 250'000;
constexpr qsizetype LengthOfAnEntry = 8;

} // namespace

bool isProfileTooLarge(const UserProperties& properties)
{
    qsizetype length = 0;
    forEachField(properties.fields(), [&]<class T>(const T& field) {
        if constexpr (std::same_as<T, QString>) {
            length += field.size();
        } else if constexpr (std::same_as<T, QStringList>) {
            for (const QString& entry : field)
                length += LengthOfAnEntry + entry.size();
        }
    });
    return length > MaxProfileLength;
}
