// The edit distances of StringUtil.h.
#include "common/StringUtil.h"

#include <QDebug>

#include <algorithm>
#include <numeric>
#include <optional>
#include <vector>

namespace {

// Whether the first `row` characters of one text and the first `column` of the other end in the same pair,
// the other way round.
bool endInSwappedPair(const QString& rows, qsizetype row, const QString& columns, qsizetype column)
{
    return row >= 2 && column >= 2 && columns[column - 1] == rows[row - 2]
           && rows[row - 1] == columns[column - 2];
}

// For each beginning of a pattern (row) and each end in a text (column): the smallest distance, and the
// edit that led to it.
class MatchTable
{
public:
    MatchTable(const QString& text, const QString& pattern)
        : m_rows(pattern.size() + 1),
          m_columns(text.size() + 1),
          m_cells(m_rows * m_columns)
    {
        for (qsizetype row = 1; row < m_rows; ++row) {
            m_cells[row * m_columns].distance = int(row);
            for (qsizetype column = 1; column < m_columns; ++column) {
                const int cost = pattern[row - 1] == text[column - 1] ? 0 : 1;
                Cell best = after({0, 1}, 1, row, column);
                const auto consider = [&](Step step, int stepCost) {
                    if (const Cell cell = after(step, stepCost, row, column); cell.distance < best.distance)
                        best = cell;
                };
                consider({1, 0}, 1);
                consider({1, 1}, cost);
                if (endInSwappedPair(pattern, row, text, column))
                    consider({2, 2}, cost);
                m_cells[row * m_columns + column] = best;
            }
        }
    }

    int distanceAt(qsizetype end) const { return at(m_rows - 1, end).distance; }

    // The leftmost of the closest matches.
    qsizetype bestEnd() const
    {
        qsizetype best = 1;
        for (qsizetype end = 2; end < m_columns; ++end) {
            if (distanceAt(end) < distanceAt(best))
                best = end;
        }
        return best;
    }

    // The index that the pattern's first character came to lie on; nothing if the edits lead out of the text.
    std::optional<qsizetype> startOf(qsizetype end) const
    {
        qsizetype column = end;
        for (qsizetype row = m_rows - 1; row > 1;) {
            if (column == 0)
                return std::nullopt;
            const Step step = at(row, column).step;
            row -= step.rows;
            column -= step.columns;
        }
        return column - 1;
    }

private:
    struct Step
    {
        qint8 rows = 0;
        qint8 columns = 0;
    };

    struct Cell
    {
        int distance = 0;
        Step step;
    };

    const Cell& at(qsizetype row, qsizetype column) const { return m_cells[row * m_columns + column]; }

    Cell after(Step step, int cost, qsizetype row, qsizetype column) const
    {
        return {at(row - step.rows, column - step.columns).distance + cost, step};
    }

    qsizetype m_rows;
    qsizetype m_columns;
    std::vector<Cell> m_cells;
};

} // namespace

int StringUtil::damerauLevenshteinDistance(const QString& first, const QString& second)
{
    std::vector<int> current(first.size() + 1);
    std::iota(current.begin(), current.end(), 0);
    std::vector<int> previous = current;
    std::vector<int> beforePrevious = current;

    for (qsizetype row = 1; row <= second.size(); ++row) {
        beforePrevious.swap(previous);
        previous.swap(current);
        current[0] = int(row);
        for (qsizetype column = 1; column <= first.size(); ++column) {
            const int cost = second[row - 1] == first[column - 1] ? 0 : 1;
            int& distance = current[column];
            distance = std::min({current[column - 1] + 1, previous[column] + 1, previous[column - 1] + cost});
            if (endInSwappedPair(second, row, first, column))
                distance = std::min(distance, beforePrevious[column - 2] + cost);
        }
    }
    return current.back();
}

int StringUtil::damerauLevenshteinDistanceSubstringMatch(const QString& text, const QString& pattern,
                                                         QString* match, int* position, int maxDistance)
{
    if (match)
        *match = QString();
    if (position)
        *position = -1;
    if (text.isEmpty() || pattern.isEmpty())
        return int(text.size() + pattern.size());

    const MatchTable table(text, pattern);
    const qsizetype end = table.bestEnd();
    const int distance = table.distanceAt(end);
    if (distance > maxDistance)
        return distance;

    const std::optional<qsizetype> start = table.startOf(end);
    if (!start) {
        qCritical() << "Something went wrong";
        return distance;
    }
    if (match)
        *match = text.mid(*start, end - *start);
    if (position)
        *position = int(*start);
    return distance;
}
