// The part of a disk that is kept free of clients' files.
#pragma once

#include <QString>

// Whether that many more bytes below the path, which need not exist yet, leave 32 MB free, or an eighth of a
// small volume. A refusal is logged here.
//
// To be asked before anything is stored of which clients can send any amount. On a full disk the database
// could not grow: nobody could write a message any more, log in, or delete a file to make room.
[[nodiscard]] bool hasDiskSpaceFor(qint64 byteCount, const QString& absolutePath);

// The same for whoever can do without, and logs nothing.
[[nodiscard]] bool isDiskSpaceLeftFor(qint64 byteCount, const QString& absolutePath);
