#include "client_server_protocol/NetworkMessage.h"

#include "client_server_protocol/impl/ByteForm.h"
#include "serialization/ArgList.h"

#include <QCryptographicHash>
#include <QDebug>

namespace client_server_protocol {

std::unique_ptr<NetworkMessage> NetworkMessage::createFromByteArray(const QByteArray& bytes)
{
    return *createWithin(MaxInflatedSize, bytes);
}

std::optional<std::unique_ptr<NetworkMessage>> NetworkMessage::createWithin(qsizetype maxInflatedSize,
                                                                            const QByteArray& bytes)
{
    const std::optional<byte_form::Content> content = byte_form::read(bytes, maxInflatedSize);
    if (!content)
        return nullptr;
    if (!content->payload && maxInflatedSize < MaxInflatedSize)
        return std::nullopt;
    ArgList args;
    if (!ArgList::fromByteArray(content->payload.value_or(QByteArray()), &args)) {
        qCritical() << "Cannot create args";
        return nullptr;
    }
    return createFromArgs(content->type, args);
}

qsizetype NetworkMessage::announcedSize(const QByteArray& bytes)
{
    return byte_form::announcedSize(bytes);
}

QByteArray NetworkMessage::toByteArray(Compression compression) const
{
    QByteArray payload = toArgs().takeData();
    if (compression == Compression::Allowed && byte_form::isWorthCompressing(m_type, payload))
        return byte_form::compressed(m_type, payload);
    return byte_form::plain(m_type, std::move(payload));
}

QByteArray NetworkMessage::userSessionIdHash(const QByteArray& userSessionId)
{
    constexpr qsizetype HashSize = 16;
    return QCryptographicHash::hash(userSessionId, QCryptographicHash::Sha1).first(HashSize);
}

} // namespace client_server_protocol
