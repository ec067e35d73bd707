/*
 * Runs the inherited checks first and looks the name up among the stored users only if they pass,
 * so a malformed name keeps its own message.
 */
#include "engine/users/TarnelUserNameInputValidator.h"

#include "engine/Engine.h"
#include "engine/users/UserEngine.h"

InputValidationResult TarnelUserNameInputValidator::validate(const QString& text) const
{
    const InputValidationResult result = UserNameInputValidator::validate(text);
    if (!result.m_isValid || m_engine->userEngine()->findUserByUserName(text).isNull())
        return result;
    return resultOf(text, {"The \"" + text + "\" username is already taken"});
}
