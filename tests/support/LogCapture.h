// Collects what all threads log while it lives, in place of printing it.
//
//     LogCapture log;
//     RoomType::fromInt(9);
//     EXPECT_EQ(log.take(), QStringList{"Unexpected value: 9"});
#pragma once

#include <QMutex>
#include <QStringList>

class LogCapture
{
public:
    LogCapture();
    ~LogCapture();

    // The texts since the last call, from the given severity upwards.
    QStringList take(QtMsgType least = QtDebugMsg);

    bool contains(const QString& part) const;

private:
    struct Line
    {
        QtMsgType type;
        QString text;
    };

    static void handle(QtMsgType type, const QMessageLogContext& context, const QString& text);

    QList<Line> m_lines;
    LogCapture* m_outer = nullptr;
    QtMessageHandler m_previousHandler = nullptr;
};
