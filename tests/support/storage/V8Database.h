#pragma once

#include <QString>

// A small database of the previous generation, with rows in every table. Its users are "ann", who is active
// and has the password hash "h1", and "bob".
void writeV8Database(const QString& path);
