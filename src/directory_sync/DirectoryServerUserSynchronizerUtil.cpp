#include "directory_sync/DirectoryServerUserSynchronizerUtil.h"

#include "common/TimeUtil.h"
#include "common/validators/UserNameInputValidator.h"
#include "engine/Engine.h"
#include "engine/users/NewUser.h"
#include "engine/users/UserEngine.h"
#include "engine/users/UserPictureEngine.h"
#include "model/SizeLimits.h"

namespace {

constexpr std::pair<UserPropertyKey, QString UserProperties::*> textFields[] = {
    {UserPropertyKey::Title, &UserProperties::m_title},
    {UserPropertyKey::FirstName, &UserProperties::m_firstName},
    {UserPropertyKey::MiddleName, &UserProperties::m_middleName},
    {UserPropertyKey::LastName, &UserProperties::m_lastName},
    {UserPropertyKey::Nickname, &UserProperties::m_nickname},
    {UserPropertyKey::JobTitle, &UserProperties::m_jobTitle},
    {UserPropertyKey::JobDepartment, &UserProperties::m_jobDepartment},
    {UserPropertyKey::JobDescription, &UserProperties::m_jobDescription},
};

constexpr std::pair<UserPropertyKey, QStringList UserProperties::*> listFields[] = {
    {UserPropertyKey::PhoneNumbers, &UserProperties::m_phoneNumbers},
    {UserPropertyKey::EmailAddresses, &UserProperties::m_emailAddresses},
    {UserPropertyKey::SocialProfileUrls, &UserProperties::m_socialProfileUrls},
    {UserPropertyKey::PostalAddresses, &UserProperties::m_postalAddresses},
};

// A time of day may follow the date.
QDate dateAtStartOf(const QString& text)
{
    const QDate date = QDate::fromString(text.left(10), u"yyyy-MM-dd");
    return date.isValid() ? date : QDate::fromString(text.left(8), u"yyyyMMdd");
}

UserProperties withMappedFields(UserProperties properties, const LdapAttributes& attributes,
                                const DirectoryFieldMapping& mapping)
{
    for (const auto& [key, field] : textFields) {
        if (const QString name = mapping.value(key); !name.isEmpty())
            properties.*field = UserProperties::simplified(attributes.texts(name).value(0));
    }
    for (const auto& [key, field] : listFields) {
        if (const QString name = mapping.value(key); !name.isEmpty())
            properties.*field = UserProperties::simplified(attributes.texts(name));
    }
    if (const QString name = mapping.value(UserPropertyKey::DateOfBirth); !name.isEmpty())
        properties.m_dateOfBirth = dateAtStartOf(attributes.texts(name).value(0));
    return properties;
}

// The names that have capital letters, by their lower case.
QHash<QString, QString> namesWithCapitals(const UserSet& users)
{
    QHash<QString, QString> names;
    for (const User& user : users) {
        const QString lowerCase = user.m_userName.toLower();
        if (user.m_properties.m_isUserFromDirectoryServer && user.m_userName != lowerCase)
            names.insert(lowerCase, user.m_userName);
    }
    return names;
}

} // namespace

DirectoryServerUserSynchronizerUtil::DirectoryServerUserSynchronizerUtil(Engine* engine,
                                                                         const DirectoryFieldMapping& mapping)
    : m_engine(engine)
{
    for (const UserPropertyKey key : DirectoryFieldMapping::userPropertyKeys()) {
        if (isLdapAttributeName(mapping.value(key)))
            m_mapping.insert(key, mapping.value(key));
    }
}

bool DirectoryServerUserSynchronizerUtil::isNameOfLocalUser(const QString& userName) const
{
    const User user = m_engine->userEngine()->findUserByUserName(userName);
    return !user.isNull() && !user.m_properties.m_isUserFromDirectoryServer;
}

QString DirectoryServerUserSynchronizerUtil::findAccountName(const QString& name) const
{
    const UserEngine* users = m_engine->userEngine();
    if (!m_namesWithCapitals)
        m_namesWithCapitals = namesWithCapitals(users->allUsers());
    for (const QString& spelling : {name, name.toLower(), m_namesWithCapitals->value(name.toLower())}) {
        if (users->findUserByUserName(spelling).m_properties.m_isUserFromDirectoryServer)
            return spelling;
    }
    return {};
}

auto DirectoryServerUserSynchronizerUtil::sync(const QString& userName, const LdapAttributes& attributes,
                                               const std::optional<QString>& passwordHash) const -> Outcome
{
    if (!UserNameInputValidator().validate(userName).m_isValid)
        return Outcome::InvalidUserName;
    if (isNameOfLocalUser(userName))
        return Outcome::NameOfLocalUser;

    UserEngine* users = m_engine->userEngine();
    const User stored = users->findUserByUserName(userName);
    User user = stored.isNull() ? newUser(users, userName, /*passwordHash=*/QString()) : stored;
    user.m_properties.m_isUserFromDirectoryServer = true;
    const UserProperties mapped = withMappedFields(user.m_properties, attributes, m_mapping);
    if (ProfileLimit.refusalOf(mapped))
        qWarning() << "The directory's profile of" << userName << "is too large. Ignored.";
    else
        user.m_properties = mapped;
    if (passwordHash)
        user.m_passwordHash = *passwordHash;

    // Neither can be refused: the name is free, or his own.
    if (stored.isNull()) {
        std::ignore = users->createUser(user);
    } else if (user != stored) {
        user.m_lastModifiedUtcMillis = TimeUtil::timeOfNextChange(user.m_lastModifiedUtcMillis);
        std::ignore = users->updateUser(user);
    }
    syncPicture(user, attributes);
    return Outcome::Synchronized;
}

// Without one in the directory, he keeps the picture that he has.
void DirectoryServerUserSynchronizerUtil::syncPicture(const User& user,
                                                      const LdapAttributes& attributes) const
{
    const QByteArray image = attributes.values(m_mapping.value(UserPropertyKey::UserAvatar)).value(0);
    UserPictureEngine* pictures = m_engine->userPictureEngine();
    if (PictureLimit.refusalOf(image))
        qWarning() << "The directory's picture of" << user.m_userName << "is too large. Ignored.";
    else if (!image.isEmpty() && image != pictures->findUserPictureByUserId(user.m_userId).m_imageData)
        pictures->createOrUpdateUserPicture(user.m_userId, image, UserPictureProperties());
}
