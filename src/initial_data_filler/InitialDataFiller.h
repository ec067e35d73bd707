// Gives a server without users something to begin with: a few accounts and rooms, or as much made-up data as
// a file asks for. It is the last step of the start.
#pragma once

#include <QString>

class AttachmentFileStorage;
class Engine;

namespace InitialDataFiller {

// Does nothing if there is a user. Without a path the first-start content is made within the call, and its
// passwords are printed once it is on the disk. Test data is made as the event loop runs, until the engine
// ends.
void start(const QString& testDataConfigPath, Engine* engine, AttachmentFileStorage* files);

} // namespace InitialDataFiller
