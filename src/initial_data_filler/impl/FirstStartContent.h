// What a new server holds: an administrator and two users, a private room for each pair, and a common room
// with two words of welcome.
#pragma once

class Engine;
class QObject;

// In one transaction. The passwords are random. They go to standard output after the
// commit, unless the context has gone, and never to the log.
void createFirstStartContent(Engine* engine, const QObject* context);
