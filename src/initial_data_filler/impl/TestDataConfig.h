// How much test data to make. In its file only the first two members are required:
//
//     {"password": "...", "users": 100, "publicRooms": 10, "membersPerRoom": 20,
//      "messagesPerRoom": 1000, "attachmentsPerRoom": 2, "attachmentBytes": 4096}
#pragma once

#include "common/Secret.h"

#include <optional>

struct TestDataConfig
{
    // None, after one critical line, if the file cannot be read or asks for what cannot be made.
    static std::optional<TestDataConfig> fromFile(const QString& path);

    Secret<QString> m_password; // of all accounts
    int m_users = 0;
    int m_publicRooms = 0;
    int m_membersPerRoom = 0;
    int m_messagesPerRoom = 0;
    int m_attachmentsPerRoom = 0;
    int m_attachmentBytes = 0;
};
