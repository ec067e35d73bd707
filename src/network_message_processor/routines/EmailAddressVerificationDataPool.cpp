#include "network_message_processor/routines/EmailAddressVerificationDataPool.h"

#include "common/ByteArrayUtil.h"
#include "common/RandomUtil.h"

namespace {

constexpr int CodeBytes = 8;

} // namespace

QString EmailAddressVerificationDataPool::insert(const QString& userName, const QString& emailAddress)
{
    if (m_entryByUserName.contains(userName))
        remove(m_entryByUserName.value(userName));
    if (m_entryByEmailAddress.contains(emailAddress))
        remove(m_entryByEmailAddress.value(emailAddress));
    while (!m_entries.empty()
           && (m_entries.front().m_expiry.hasExpired() || std::ssize(m_entries) >= Capacity))
        remove(m_entries.begin());

    const QString code = QString::fromLatin1(RandomUtil::randomByteArray(CodeBytes).toHex().toUpper());
    const Position entry =
        m_entries.insert(m_entries.end(), {userName, emailAddress, code, QDeadlineTimer(m_lifetimeMs)});
    m_entryByUserName.insert(userName, entry);
    m_entryByEmailAddress.insert(emailAddress, entry);
    return code;
}

bool EmailAddressVerificationDataPool::isValid(const QString& userName, const QString& emailAddress,
                                               const QString& verificationCode) const
{
    const auto found = m_entryByUserName.constFind(userName);
    if (found == m_entryByUserName.cend())
        return false;
    const Entry& entry = **found;
    return !entry.m_expiry.hasExpired() && entry.m_emailAddress == emailAddress
           && entry.m_verificationCode.size() == verificationCode.size()
           && ByteArrayUtil::areSecretsEqual(entry.m_verificationCode.toUtf8(), verificationCode.toUtf8());
}

void EmailAddressVerificationDataPool::remove(Position entry)
{
    m_entryByUserName.remove(entry->m_userName);
    m_entryByEmailAddress.remove(entry->m_emailAddress);
    m_entries.erase(entry);
}
