// What reading one message from outside may cost. Five bytes on the wire can stand for a record of hundreds,
// or for a log line, and a message has room for millions of them. So the reader of a message sets a budget,
// and whatever it calls on its thread, however deep, asks before it multiplies:
//
//     const ReadBudget budget(bytes.size());
//     if (ReadBudget::spend(count * sizeof(Room)))
//         rooms.reserve(count);
//     if (ReadBudget::mayComplain())
//         qCritical() << "Unexpected value:" << number;
//
// Where no budget is set, as in reading our own database, everything is allowed.
#pragma once

#include <QtGlobal>

class ReadBudget
{
public:
    static constexpr int MaxComplaints = 8;

    explicit ReadBudget(qint64 inputSize);
    ~ReadBudget();
    Q_DISABLE_COPY_MOVE(ReadBudget)

    // For the elements of lists and maps, not for the bytes that are copied into them. After the first
    // refusal what has been read is incomplete, and must be thrown away.
    [[nodiscard]] static bool spend(qint64 memorySize);
    bool isOverdrawn() const { return m_memoryLeft < 0; }

    // Whether a fault in a single value is still worth a log line.
    [[nodiscard]] static bool mayComplain();

private:
    qint64 m_memoryLeft;
    int m_complaintsLeft = MaxComplaints;
    ReadBudget* const m_outer;
};
