/*
 * Carries out at most one account command from the parsed command line on an Engine. Each command
 * validates its input, changes the user through the user engine and reports by fail() at once, or
 * by succeed() after the commit. If the user engine turns the change down, the command returns
 * false and adds no message.
 */
#include "app/CommandLineArgsHandler.h"

#include "common/CommitQueue.h"
#include "common/validators/PasswordInputValidator.h"
#include "engine/Engine.h"
#include "engine/settings/ServerPropertyEngine.h"
#include "engine/users/NewUser.h"
#include "engine/users/TarnelUserNameInputValidator.h"
#include "engine/users/UserEngine.h"
#include "engine/users/UserSessionSnapshotEngine.h"

#include <QDateTime>

#include <source_location>

namespace {

InputValidationResult validatePassword(const QString& password)
{
    return PasswordInputValidator(PasswordInputValidator::Strict).validate(password);
}

// The default argument is evaluated where fail() is called, so the log names the line that found
// the error and not this one.
bool fail(const QString& reason, std::source_location caller = std::source_location::current())
{
    QMessageLogger(caller.file_name(), int(caller.line()), caller.function_name()).warning() << reason;
    return false;
}

// Only what is on the disk has succeeded.
bool succeed(const Engine* engine, const QString& text,
             std::source_location caller = std::source_location::current())
{
    engine->commitQueue()->afterCommit(engine, [text, caller] {
        QMessageLogger(caller.file_name(), int(caller.line()), caller.function_name()).info() << text;
    });
    return true;
}

} // namespace

bool CommandLineArgsHandler::executeCommands(Engine* engine) const
{
    // Creating goes first, though parseOrExit() refuses a command line that has both commands.
    if (m_args.m_createAdmin)
        return executeCreateAdminCommand(engine);
    if (m_args.m_changePassword)
        return executeUpdateUserPasswordCommand(engine);
    return false;
}

bool CommandLineArgsHandler::executeCreateAdminCommand(Engine* engine) const
{
    const QString& userName = m_args.m_userName;
    // Both checks run before the loop starts, but only the first failure is reported, so a bad
    // name hides a bad password.
    for (const InputValidationResult& result :
         {TarnelUserNameInputValidator(engine).validate(userName), validatePassword(m_args.m_userPassword)}) {
        if (!result.m_isValid)
            return fail("Failed to create user with admin rights. " + result.m_message);
    }

    UserProperties properties;
    properties.m_nickname = "Administrator " + userName;
    User admin =
        newUser(engine->userEngine(), userName, User::passwordHash(m_args.m_userPassword), properties);
    // Set before createUser(), so that the account is an administrator's from the start.
    admin.m_isAdmin = true;
    if (!engine->userEngine()->createUser(admin))
        return false;

    return succeed(engine, "Admin account created. Username: " + userName);
}

bool CommandLineArgsHandler::executeUpdateUserPasswordCommand(Engine* engine) const
{
    // Comes before the search, so an unacceptable password is reported even if there is no such
    // user.
    const InputValidationResult result = validatePassword(m_args.m_userPassword);
    if (!result.m_isValid)
        return fail("Failed to update user password. " + result.m_message);

    User user = engine->userEngine()->findUserByUserName(m_args.m_userName);
    if (user.isNull())
        return fail("User with username: " + m_args.m_userName + " not found.");

    // The command may stay among the options of a service, and must not log him out at every start.
    const QString passwordHash = User::passwordHash(m_args.m_userPassword);
    if (user.m_passwordHash == passwordHash)
        return succeed(engine, "This is the password already of user: " + m_args.m_userName);

    user.m_passwordHash = passwordHash;
    user.m_lastModifiedUtcMillis = QDateTime::currentMSecsSinceEpoch();
    // Sessions and tokens are touched only after this has succeeded; a failed update leaves the
    // user's logins as they were.
    if (!engine->userEngine()->updateUser(user))
        return false;

    // Whoever has made the change necessary may be logged in on a phone or in a browser, or hold the user's
    // token, which never expires.
    engine->userSessionSnapshotEngine()->deleteUserSessionSnapshotsByUserId(user.m_userId);
    // The tokens of all users are read and written as one value, so the set is fetched, relieved
    // of this user's tokens and stored whole.
    WebApiAccessTokens tokens = engine->serverPropertyEngine()->webApiAccessTokens();
    tokens.removeByUserId(user.m_userId);
    engine->serverPropertyEngine()->setWebApiAccessTokens(tokens);
    return succeed(engine, "Successfully updated password of user: " + m_args.m_userName);
}
