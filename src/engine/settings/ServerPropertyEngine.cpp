/*
 * Keeps each setting decoded after its first reading. Getters go through read, which fills the map
 * from the database, and setters through setServerProperty, which empties the entry, writes and
 * announces. The public getters and setters are generated from the rows of SERVER_PROPERTIES.
 */
#include "engine/settings/ServerPropertyEngine.h"

#include "common/RandomUtil.h"
#include "engine/EngineEvents.h"
#include "storage/ServerPropertyDao.h"
#include "storage/Storage.h"

namespace {

constexpr int ServerIdSize = 16;

// A record without a default value of its own has what a null property decodes as.
template<class T>
T valueOrDefault(const ServerProperty& stored, T (ServerProperty::*decode)() const)
{
    if constexpr (requires { T::defaultValue(); }) {
        if (stored.isNull())
            return T::defaultValue();
    }
    return (stored.*decode)();
}

} // namespace

// The kept value must be read with the same T that was put in, or any_cast throws. Each type has
// one row and thus one T.
template<class T>
T ServerPropertyEngine::read(ServerPropertyType type, T (ServerProperty::*decode)() const) const
{
    std::any& value = m_valueByType[type];
    if (!value.has_value())
        value = valueOrDefault(m_storage->serverPropertyDao()->findServerPropertyByServerPropertyType(type),
                               decode);
    return std::any_cast<T>(value);
}

void ServerPropertyEngine::setServerProperty(const ServerProperty& property)
{
    ServerPropertyDao* dao = m_storage->serverPropertyDao();
    const ServerProperty stored = dao->findServerPropertyByServerPropertyType(property.m_type);
    if (stored == property)
        return;

    // The decoded value goes before the announcement, so that a listener calling the getter gets
    // the new value and not the kept one.
    m_valueByType.remove(property.m_type);
    dao->insertOrReplaceServerProperty(property);
    announce(ServerPropertyChangedEngineEvent(property, stored));
}

// clang-format off
#define DEFINE_SETTING(code, Name, getter, T)                                                                \
    T ServerPropertyEngine::getter() const                                                                   \
    {                                                                                                        \
        return read(ServerPropertyType::Name, &ServerProperty::to##Name);                                    \
    }                                                                                                        \
    void ServerPropertyEngine::set##Name(const T& value)                                                     \
    {                                                                                                        \
        setServerProperty(ServerProperty::from##Name(value));                                                \
    }

// Expanded in this file because the getters need the template read, whose body is visible only
// here.
SERVER_PROPERTIES(DEFINE_SETTING)
// clang-format on

QByteArray ServerPropertyEngine::serverId()
{
    // Only the first call makes an id. It is stored through the usual setter, so it is also
    // announced, and later calls find it.
    if (storedServerId().isEmpty())
        setServerId(RandomUtil::randomByteArray(ServerIdSize));
    return storedServerId();
}
