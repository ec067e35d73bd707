#include "common/Markdown2Html.h"

#include <md4c-html.h>

namespace {

// Spelled out, because MD_DIALECT_GITHUB may grow with the library.
constexpr unsigned parserFlags =
    MD_FLAG_PERMISSIVEAUTOLINKS | MD_FLAG_TABLES | MD_FLAG_STRIKETHROUGH | MD_FLAG_TASKLISTS;

// Link references and tables make the HTML grow with the square of the text: 16 KB can give 16 MB, 1 MB could
// give 60 GB. The renderer cannot be stopped, so the first limit bounds the time and the second the memory.
constexpr qsizetype maxMarkdownSize = 16 * 1024;
constexpr qsizetype maxHtmlSize = 1024 * 1024;

void appendTo(const MD_CHAR* piece, MD_SIZE size, void* output)
{
    QByteArray& html = *static_cast<QByteArray*>(output);
    if (html.size() <= maxHtmlSize)
        html.append(piece, size);
}

} // namespace

QString Markdown2Html::convert(const QByteArray& utf8Markdown)
{
    if (utf8Markdown.isEmpty() || utf8Markdown.size() > maxMarkdownSize)
        return {};

    QByteArray html;
    const int status =
        md_html(utf8Markdown.constData(), MD_SIZE(utf8Markdown.size()), appendTo, &html, parserFlags, 0);
    return status == 0 && html.size() <= maxHtmlSize ? QString::fromUtf8(html) : QString();
}

QString Markdown2Html::convert(const QString& markdown)
{
    return convert(markdown.toUtf8());
}
