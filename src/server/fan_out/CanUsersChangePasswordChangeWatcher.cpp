/*
 * Clears the mark that forces a user to change his password as soon as the server properties deny
 * such changes. It listens to all engine events, picks out changes of the server properties, and
 * updates the marked users through the user engine.
 */
#include "server/fan_out/CanUsersChangePasswordChangeWatcher.h"

#include "common/TimeUtil.h"
#include "engine/Engine.h"
#include "engine/EngineEvents.h"
#include "engine/users/UserEngine.h"

namespace {

bool deniesPasswordChange(const ServerProperty& property)
{
    return property.toBasicGlobalPermissions().m_canChangePassword == PermissionState::Denied;
}

} // namespace

CanUsersChangePasswordChangeWatcher::CanUsersChangePasswordChangeWatcher(const Engine* engine,
                                                                         QObject* parent)
    : QObject(parent),
      m_engine(engine)
{
    connect(m_engine, &Engine::engineEvent, this, [this](const EngineEvent& event) {
        visit(event, [this](const ServerPropertyChangedEngineEvent& change) { handle(change); });
    });
}

void CanUsersChangePasswordChangeWatcher::handle(const ServerPropertyChangedEngineEvent& event)
{
    // Acts only on the step to denied. If another property changes while the permission is denied
    // already, the users are not gone through again.
    if (!deniesPasswordChange(event.serverProperty()) || deniesPasswordChange(event.oldServerProperty()))
        return;

    // Each user is a copy, which is changed here and then handed to updateUser.
    for (User user : m_engine->userEngine()->allUsers()) {
        if (!user.m_properties.m_isUserForcedToChangeItsPassword)
            continue;
        user.m_properties.m_isUserForcedToChangeItsPassword = false;
        user.m_lastModifiedUtcMillis = TimeUtil::timeOfNextChange(user.m_lastModifiedUtcMillis);
        std::ignore = m_engine->userEngine()->updateUser(user); // his own name cannot be taken
    }
}
