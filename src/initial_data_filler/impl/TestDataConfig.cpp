/*
 * Turns a JSON file into a checked TestDataConfig. The fields are filled first and checked
 * afterwards, so a config with a problem may hold -1 in its counts; fromFile logs the problem and
 * gives nothing instead of such a config.
 */
#include "initial_data_filler/impl/TestDataConfig.h"

#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>

namespace {

// Gives what is wrong, or an empty text. Not by a JsonReader, which takes no number of more than six digits.
QString read(const QString& path, TestDataConfig* config)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return file.errorString();
    const QJsonDocument document = QJsonDocument::fromJson(file.readAll());
    if (!document.isObject())
        return "it is no JSON object";

    QString problem;
    const auto count = [&](const QString& name, int fallback = 0) {
        // Only a missing key takes the fallback. A text, a null, a fraction such as 2.5 or a
        // number too large for an int becomes -1, and so is refused like a negative number.
        const int value = document[name].isUndefined() ? fallback : document[name].toInt(-1);
        if (value < 0 && problem.isEmpty())
            problem = name + " must be a whole number that is not negative";
        return value;
    };
    config->m_password = document["password"].toString();
    config->m_users = count("users");
    config->m_publicRooms = count("publicRooms");
    // Has to come after users, its fallback: with 50 users and no membersPerRoom, each room gets
    // all 50.
    config->m_membersPerRoom = count("membersPerRoom", config->m_users);
    config->m_messagesPerRoom = count("messagesPerRoom");
    config->m_attachmentsPerRoom = count("attachmentsPerRoom");
    config->m_attachmentBytes = count("attachmentBytes");

    if (!problem.isEmpty())
        return problem;
    // Comes before the check of membersPerRoom, which falls back to 0 when users is 0; the message
    // would otherwise blame a key that the file may not contain.
    if (config->m_password.isEmpty() || config->m_users == 0)
        return "a password and at least one user are required";
    if (config->m_membersPerRoom == 0 || config->m_membersPerRoom > config->m_users)
        return "membersPerRoom must be from 1 to users";
    if (config->m_attachmentsPerRoom > config->m_messagesPerRoom)
        return "attachmentsPerRoom must not exceed messagesPerRoom";
    return {};
}

} // namespace

std::optional<TestDataConfig> TestDataConfig::fromFile(const QString& path)
{
    TestDataConfig config;
    const QString problem = read(path, &config);
    if (problem.isEmpty())
        return config;
    qCritical() << "Cannot use the test data configuration" << path << "-" << qUtf8Printable(problem);
    return {};
}
