#include "http_request_processor/json/PagedJson.h"

#include "http_request_processor/json/JsonResponse.h"
#include "support/Test.h"

#include <QJsonArray>

#include <numeric>

namespace {

// With texts that look like the ends of arrays.
QByteArray textOf(const QList<int>& numbers)
{
    QJsonArray elements;
    for (const int number : numbers)
        elements.append(QJsonObject{{"id", number}, {"list", QJsonArray{number}}, {"text", "[\n    ]"}});
    return JsonResponse(QJsonObject{{"messages", elements}, {"roomId", 1}}).body();
}

QByteArray joined(PagedJson::Order order, const QList<QList<int>>& pages, qint64 memorySize)
{
    PagedJson json(order, std::make_shared<SpoolMemory>(memorySize));
    for (const QList<int>& page : pages)
        EXPECT_TRUE(json.add(textOf(page)));

    // As a client takes it.
    QByteArray bytes;
    while (bytes.size() < json.size()) {
        EXPECT_TRUE(json.seek(bytes.size()));
        bytes += json.read(7);
    }
    return bytes;
}

} // namespace

TEST(PagedJson, hasTheBytesOfOneObject)
{
    using enum PagedJson::Order;
    QList<int> many(2000);
    std::iota(many.begin(), many.end(), 7);
    for (const qint64 memorySize : {1 << 30, 0}) {
        EXPECT_EQ(joined(Ascending, {{}}, memorySize), textOf({}));
        EXPECT_EQ(joined(Ascending, {{}, {1}, {}}, memorySize), textOf({1}));
        EXPECT_EQ(joined(Ascending, {{1, 2}, {3}, {4, 5}, {}}, memorySize), textOf({1, 2, 3, 4, 5}));
        EXPECT_EQ(joined(Descending, {{4, 5}, {3}, {1, 2}}, memorySize), textOf({1, 2, 3, 4, 5}));
        EXPECT_EQ(joined(Descending, {many, {5, 6}}, memorySize), textOf(QList<int>{5, 6} + many));
    }
}
