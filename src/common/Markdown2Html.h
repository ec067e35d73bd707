// Turns Markdown of the GitHub dialect into HTML. HTML within the Markdown passes through as it is, so the
// result is not safe to hand to a browser.
#pragma once

#include <QString>

namespace Markdown2Html {

// Empty when the parser gives up, and for more than 16 KiB of Markdown or 1 MiB of HTML. The caller then
// shows the text as it is.
QString convert(const QByteArray& utf8Markdown);
QString convert(const QString& markdown);

} // namespace Markdown2Html
