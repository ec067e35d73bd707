// What a new server holds: an administrator and two users, a private room for each pair, and a common room
// with two words of welcome.
#pragma once

class Engine;

// In one transaction. The passwords are random; they go to standard output after the commit, never to the
// log.
void createFirstStartContent(Engine* engine);
