// The commands by which an administrator gets into a server whose accounts he cannot use: create an
// administrator, or set a user's password. Each logs its outcome.
#pragma once

#include "app/CommandLineArgs.h"

class Engine;

class CommandLineArgsHandler
{
public:
    explicit CommandLineArgsHandler(const CommandLineArgs& args) : m_args(args) {}

    // False if the command has failed, or if there is none.
    bool executeCommands(Engine* engine) const;

private:
    bool executeCreateAdminCommand(Engine* engine) const;
    bool executeUpdateUserPasswordCommand(Engine* engine) const;

    const CommandLineArgs m_args;
};
