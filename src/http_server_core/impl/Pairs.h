// Queries, cookies and content dispositions are all lists of name=value.
#pragma once

#include <QStringTokenizer>

namespace http_server_core_impl {

// Calls visit(name, value) for each piece that holds exactly one "=".
template<class Visit>
void forEachPair(QStringView text, QChar separator, const Visit& visit)
{
    for (const QStringView piece : text.tokenize(separator)) {
        const qsizetype equals = piece.indexOf(u'=');
        if (equals >= 0 && equals == piece.lastIndexOf(u'='))
            visit(piece.first(equals), piece.sliced(equals + 1));
    }
}

} // namespace http_server_core_impl
