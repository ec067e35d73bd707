// What a push tells the client program. The same for every recipient, until it is addressed to one:
//
//     const QJsonObject json = PushPayload::textMessage(engine, message).toJson(serverId, recipientUserId);
#pragma once

#include <QJsonObject>

class Engine;
struct TextMessage;

enum class PushPayloadType { Test = 1, TextMessage, Nudge, VoIp };

class PushPayload
{
public:
    static PushPayload test();
    static PushPayload textMessage(const Engine* engine, const TextMessage& message);
    static PushPayload nudge(const Engine* engine, qint64 senderUserId, qint64 roomId);
    static PushPayload voIp(const Engine* engine, qint64 callerUserId, qint64 roomId);

    PushPayloadType type() const { return m_type; }
    bool isCall() const { return m_type == PushPayloadType::VoIp; }
    const QString& title() const { return m_title; }
    const QString& body() const { return m_body; }

    QJsonObject toJson(const QByteArray& serverId, qint64 recipientUserId) const;

    // Halves the longer of title and body. False if both are empty.
    bool shorten();

private:
    PushPayload(PushPayloadType type, const QJsonObject& ids, const QString& title, const QString& body = {});

    PushPayloadType m_type;
    QJsonObject m_ids;
    QString m_title;
    QString m_body;
};
