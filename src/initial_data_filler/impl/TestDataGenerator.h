// Fills the server with users, then with rooms and their messages, a slice at a time so that clients are
// served meanwhile. It begins when the event loop runs, and deletes itself at the end or at the first
// failure.
#pragma once

#include "initial_data_filler/impl/TestDataConfig.h"

#include <QTimer>

class AttachmentFileStorage;
class Engine;

class TestDataGenerator : public QObject
{
public:
    TestDataGenerator(const TestDataConfig& config, Engine* engine, AttachmentFileStorage* files,
                      QObject* parent);

private:
    void generateSlice();
    void giveUp();

    bool isRoomUnfinished() const { return m_roomCount > 0 && m_messageCount < m_config.m_messagesPerRoom; }
    bool isComplete() const;

    [[nodiscard]] bool addNextEntity();
    [[nodiscard]] bool addNextUser();
    [[nodiscard]] bool addNextRoom();
    [[nodiscard]] bool addNextMessage();
    [[nodiscard]] bool addAttachmentTo(qint64 textMessageId);

    const TestDataConfig m_config;
    Engine* const m_engine;
    AttachmentFileStorage* const m_files;
    QTimer m_sliceTimer;

    QList<qint64> m_userIds;
    int m_roomCount = 0;

    // Of the room that is being filled.
    qint64 m_roomId = 0;
    QList<qint64> m_memberIds;
    int m_messageCount = 0;
};
