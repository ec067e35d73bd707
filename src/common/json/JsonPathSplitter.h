// Cuts a path into a JSON document into its keys and array indexes: "rooms[2].name" gives "rooms", "2" and
// "name". White space between them is ignored.
#pragma once

#include <QStringList>

namespace JsonPathSplitter {

// A faulty path gives no parts and an error text; any other gives a null error text.
QStringList split(const QString& path, QString* errorText);

// The same with the error text going to the log.
QStringList split(const QString& path);

bool isValidJsonKey(const QString& text);

// 0 counts as positive.
bool isPositiveInteger(const QString& text);

} // namespace JsonPathSplitter
