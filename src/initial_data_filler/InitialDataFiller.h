// Gives a server without users something to begin with. It is the last step of the start.
#pragma once

class Engine;
class QObject;

namespace InitialDataFiller {

// Does nothing if there is a user. The passwords are printed after the commit, if the owner still lives.
void start(Engine* engine, QObject* owner);

} // namespace InitialDataFiller
