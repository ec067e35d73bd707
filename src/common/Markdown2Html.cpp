#include "common/Markdown2Html.h"

#include <md4c-html.h>

namespace {

// Spelled out, because MD_DIALECT_GITHUB may grow with the library.
constexpr unsigned parserFlags =
    MD_FLAG_PERMISSIVEAUTOLINKS | MD_FLAG_TABLES | MD_FLAG_STRIKETHROUGH | MD_FLAG_TASKLISTS;

void appendTo(const MD_CHAR* piece, MD_SIZE size, void* html)
{
    static_cast<QByteArray*>(html)->append(piece, size);
}

} // namespace

QString Markdown2Html::convert(const QByteArray& utf8Markdown)
{
    if (utf8Markdown.isEmpty())
        return {};

    QByteArray html;
    if (md_html(utf8Markdown.constData(), MD_SIZE(utf8Markdown.size()), appendTo, &html, parserFlags, 0) != 0)
        return {};
    return QString::fromUtf8(html);
}

QString Markdown2Html::convert(const QString& markdown)
{
    return convert(markdown.toUtf8());
}
