/*
 * Expands each row of SERVER_PROPERTIES into a pair of from and to functions and into a case in
 * both switches. Writing goes through encode; reading goes through valueOf, which compares the
 * stored type before decode sees the bytes. Stored rows enter through fromTypeAndData, which
 * decodes and encodes them again.
 */
#include "model/settings/ServerProperty.h"

namespace {

template<class T>
QByteArray encode(const T& value)
{
    // QByteArray, the value class of ServerId, has no toByteArray(), so its bytes pass through as
    // they are.
    if constexpr (std::same_as<T, QByteArray>)
        return value;
    else
        return value.toByteArray();
}

template<class T>
T decode(const QByteArray& data)
{
    if constexpr (std::same_as<T, QByteArray>)
        return data;
    else
        return T::fromByteArray(data);
}

template<class T>
T valueOf(const ServerProperty& property, ServerPropertyType type)
{
    T value = !property.isNull() && property.m_type == type ? decode<T>(property.m_data) : T();
    // Applies to the classes that have allGranted(), and also to the T() of a null or mismatched
    // property. Granted is the base, and a state that is set overrides it.
    if constexpr (requires { T::allGranted(); }) {
        forEachField(value.fields(), [](PermissionState& state) {
            state = PermissionState(PermissionState::Granted).overriddenBy(state);
        });
    }
    return value;
}

} // namespace

// clang-format off
#define DEFINE_FUNCTIONS(code, Name, getter, T)                                                              \
    ServerProperty ServerProperty::from##Name(const T& value)                                                \
    {                                                                                                        \
        return of(ServerPropertyType::Name, encode(value));                                                  \
    }                                                                                                        \
    T ServerProperty::to##Name() const { return valueOf<T>(*this, ServerPropertyType::Name); }

// The round trip renews the bytes: the one-switch form of ServerPushNotificationOptions, for
// example, comes out as the full record.
#define NORMALISE(code, Name, getter, T)                                                                     \
    case ServerPropertyType::Name: return from##Name(decode<T>(data));

#define PRINT(code, Name, getter, T)                                                                         \
    case ServerPropertyType::Name: return text.append(LOG_PAIR(to##Name())).toString();

SERVER_PROPERTIES(DEFINE_FUNCTIONS)
// clang-format on

ServerProperty ServerProperty::fromTypeAndData(ServerPropertyType type, const QByteArray& data)
{
    switch (type.value()) {
        SERVER_PROPERTIES(NORMALISE)
    case ServerPropertyType::Undefined:
        return {};
    }
    // Reached by a value without a row, such as 5, because the switch has no default.
    qCritical() << "Unhandled:" << type.name();
    return {};
}

QString ServerProperty::toString() const
{
    // A known type is logged as its decoded value, an undefined one by name and data size, so the
    // raw bytes are not printed here.
    ToStringHelper text = ToStringHelper::forMethod(Q_FUNC_INFO);
    text.append(LOG_PAIR(m_isNull)).append(LOG_PAIR(m_type));
    switch (m_type.value()) {
        SERVER_PROPERTIES(PRINT)
    case ServerPropertyType::Undefined:
        break;
    }
    return text.append(LOG_PAIR(m_type.name())).append(LOG_PAIR(m_data.size())).toString();
}
