/*
 * Runs tables of inputs through the validators for user names, host names, ports, email addresses
 * and passwords. Each result holds a verdict, a message, a colour and a text that may replace the
 * input, and the tables state the message and the replacement while expectResults derives the
 * verdict. Order matters in the validators: the first problem found decides both message and
 * replacement.
 */
#include "common/validators/EmailAddressInputValidator.h"
#include "common/validators/HostNameInputValidator.h"
#include "common/validators/PasswordInputValidator.h"
#include "common/validators/PortNumberInputValidator.h"
#include "common/validators/UserNameInputValidator.h"

#include "support/Test.h"

namespace {

// An entry with a text alone means valid and unchanged, because the other two have defaults.
struct Case
{
    QString text;
    QString problem = {};
    // Takes the input itself unless an entry says otherwise, so it must be declared after text.
    QString replacement = text;
};

// An empty problem stands for a valid result. The colour is the same red for either verdict, so
// this does not suit rated passwords, which have their own.
void expectResults(const AbstractInputValidator& validator, std::initializer_list<Case> cases)
{
    for (const auto& [text, problem, replacement] : cases) {
        EXPECT_EQ(validator.validate(text),
                  InputValidationResult(problem.isEmpty(), replacement, problem, "#ff0000"))
            << text.left(40).toStdString();
    }
}

} // namespace

TEST(InputValidators, aUserNameIsPrintableAscii)
{
    const QString notAscii = "Use ASCII printable characters only";
    // ! and ~ are the two ends of the visible ASCII range, and the blank before it and \x7f after
    // it are removed. The overlong name keeps its capitals, so length is checked before lowering
    // the case. Foreign characters also go before that step, or the last entry would leave a k.
    expectResults(UserNameInputValidator(),
                  {
                      {"!Alice~", "", "!alice~"},
                      {QString(128, u'a')},
                      {QString(129, u'A'), "Must be max 128 characters long"},
                      {"", "Must be at least 1 characters"},
                      {"Al ice", notAscii, "alice"},
                      {"jörg\x7f", notAscii, "jrg"},
                      {"\u212a", notAscii, ""}, // the Kelvin sign, whose lower case is k
                  });
}

TEST(InputValidators, aHostNameReportsItsFirstProblem)
{
    const QString badCharacter = "Use only letters, numbers, dashes and dots in the host name";
    // A forbidden character is reported ahead of dots, and its replacement mends nothing else:
    // "a._.b" becomes "a..b", which would fail the next check for its double dot. U+10400 takes
    // two UTF-16 units, and both must go. With dots at both ends, the one at the beginning is
    // reported.
    expectResults(HostNameInputValidator(),
                  {
                      {"Chat-1.MÜNCHEN.example", "", "chat-1.münchen.example"},
                      {"fe80::1"},
                      {"a...b", "Multiple consecutive dots are not allowed in the host name", "a.b"},
                      {"a._.b", badCharacter, "a..b"},
                      {".a_", badCharacter, ".a"},
                      {"a\U00010400", badCharacter, "a"},
                      {".a.", "Dots at the beginning of the host name are not allowed"},
                      {"a.", "Dots at the end of the host name are not allowed"},
                      {QString(254, u'a'), "Must be max 253 characters long"},
                  });
}

TEST(InputValidators, aPortNumberIsDigitsWithinTheRange)
{
    const QString outOfRange = "The port number must be between 1 and 65535";
    // Leading zeros are fine up to five characters, so "00080" passes and "000080" does not.
    // U+0663 is a digit in Unicode, so it gets past the digit check but fails as a number.
    expectResults(PortNumberInputValidator(), {
                                                  {"00080"},
                                                  {"65535"},
                                                  {"0", outOfRange},
                                                  {"65536", outOfRange},
                                                  {"8\u0663", outOfRange},
                                                  {"8o80", "Use numbers only", "880"},
                                                  {"abc", "Use numbers only", ""},
                                                  {"000080", "Must be max 5 characters long"},
                                              });
}

TEST(InputValidators, anEmailAddressMatchesToItsVeryEnd)
{
    const QString invalid = "Invalid email address format";
    // In many regular expressions $ also matches before a final line break, which the entry ending
    // in \n rules out. The one starting with "x\n" does the same for the beginning.
    expectResults(EmailAddressInputValidator(), {
                                                    {"first.last+tag@mail-1.chat.example"},
                                                    {QString(300, u'a') + "@chat.example"},
                                                    {"", invalid},
                                                    {"a@chat.e", invalid},
                                                    {"a@localhost", invalid},
                                                    {"a..b@chat.example", invalid},
                                                    {"a@-chat.example", invalid},
                                                    {"a@chat.example\n", invalid},
                                                    {"x\na@chat.example", invalid},
                                                });
}

TEST(InputValidators, anOutsidePasswordNeedsItsLengthOnly)
{
    // Passwords set elsewhere may hold umlauts and blanks, so nothing but the length is judged.
    expectResults(PasswordInputValidator(PasswordInputValidator::LengthOnly),
                  {
                      {"süß und lang"},
                      {"", "Must be at least 1 characters"},
                  });
}

TEST(InputValidators, anOwnPasswordIsAsciiAndIsRatedWithoutBeingRefused)
{
    const PasswordInputValidator validator(PasswordInputValidator::Strict);
    // A refused password comes back unchanged, whereas a user name has its bad characters removed.
    expectResults(validator, {
                                 {"süß", "Use Latin letters, numbers, and special characters"},
                                 {"a b", "Use Latin letters, numbers, and special characters"},
                                 {QString(129, u'a'), "Must be max 128 characters long"},
                             });
    // A weak password is still valid: the message and colour tell its grade.
    EXPECT_EQ(validator.validate("abc"),
              InputValidationResult(true, "abc", "Strength: Very weak", "#ff8000"));
    EXPECT_EQ(validator.validate("Ab1!Cd2"),
              InputValidationResult(true, "Ab1!Cd2", "Strength: Moderate", "#d8d800"));
}

TEST(InputValidators, requirementsNameTheLengths)
{
    EXPECT_EQ(HostNameInputValidator().requirements(), "Field must be between 1 and 253 characters long");
    EXPECT_EQ(
        UserNameInputValidator().requirements(),
        "The username must be unique, 1 to 128 characters long, and contain only printable ASCII characters");
    EXPECT_EQ(
        PasswordInputValidator(PasswordInputValidator::Strict).requirements(),
        "Password must be between 1 and 128 characters long. It should contain a mix of upper and lower "
        "case Latin letters, numbers, and special characters.");
}

TEST(InputValidators, aResultHasALogText)
{
    // The red also stands in a valid result, so the colour alone does not mean failure.
    EXPECT_EQ(
        UserNameInputValidator().validate("Bob").toString(),
        "QString InputValidationResult[m_isValid=true, m_autoreplaceText=bob, m_message=, m_color=#ff0000]");
}
