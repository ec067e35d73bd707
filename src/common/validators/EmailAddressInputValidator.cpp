#include "common/validators/EmailAddressInputValidator.h"

#include "common/validators/ValidatorTexts.h"

#include <QRegularExpression>

InputValidationResult EmailAddressInputValidator::validate(const QString& text) const
{
    // "$" in place of "\z" would let a final line feed pass, and with it into the dialogue with a mail
    // server.
    static const QRegularExpression address(
        R"(^[0-9A-Za-z_+-]+(\.[0-9A-Za-z_+-]+)*@([0-9A-Za-z]+(-+[0-9A-Za-z]+)*\.)+[A-Za-z]{2,}\z)");

    if (!address.match(text).hasMatch())
        return resultOf(text, {ValidatorTexts::emailAddressFormat.text()});
    return resultOf(text);
}
