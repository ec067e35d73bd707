#include "app/CommandLineArgsHandler.h"

#include "common/validators/PasswordInputValidator.h"
#include "engine/Engine.h"
#include "engine/users/TarnelUserNameInputValidator.h"
#include "engine/users/UserEngine.h"

#include <QDateTime>

namespace {

InputValidationResult validatePassword(const QString& password)
{
    return PasswordInputValidator(PasswordInputValidator::Strict).validate(password);
}

bool fail(const QString& reason)
{
    qWarning() << reason;
    return false;
}

} // namespace

bool CommandLineArgsHandler::executeCommands(Engine* engine) const
{
    if (m_args.m_createAdmin)
        return executeCreateAdminCommand(engine);
    if (m_args.m_changePassword)
        return executeUpdateUserPasswordCommand(engine);
    return false;
}

bool CommandLineArgsHandler::executeCreateAdminCommand(Engine* engine) const
{
    const QString& userName = m_args.m_userName;
    for (const InputValidationResult& result :
         {TarnelUserNameInputValidator(engine).validate(userName), validatePassword(m_args.m_userPassword)}) {
        if (!result.m_isValid)
            return fail("Failed to create user with admin rights. " + result.m_message);
    }

    UserProperties properties;
    properties.m_nickname = "Administrator " + userName;
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    const User admin =
        User::of(engine->userEngine()->nextUserId(), userName, User::passwordHash(m_args.m_userPassword),
                 UserStatus::Active, /*isAdmin=*/true, properties, now, now);
    if (!engine->userEngine()->createUser(admin))
        return false;

    qInfo() << "Admin account created. Username: " + userName;
    return true;
}

bool CommandLineArgsHandler::executeUpdateUserPasswordCommand(Engine* engine) const
{
    const InputValidationResult result = validatePassword(m_args.m_userPassword);
    if (!result.m_isValid)
        return fail("Failed to update user password. " + result.m_message);

    User user = engine->userEngine()->findUserByUserName(m_args.m_userName);
    if (user.isNull())
        return fail("User with username: " + m_args.m_userName + " not found.");

    user.m_passwordHash = User::passwordHash(m_args.m_userPassword);
    user.m_lastModifiedUtcMillis = QDateTime::currentMSecsSinceEpoch();
    if (!engine->userEngine()->updateUser(user))
        return false;

    qInfo() << "Successfully updated password of user: " + m_args.m_userName;
    return true;
}
