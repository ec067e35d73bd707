// The room that is left in one answer. A handler loads one thing at a time and stops at the first that does
// not fit: so no request makes it read much more than it can send. Clients take an answer that is shorter
// than it should be for all that there is, so nothing is left out that could have been sent: see
// WithinFrame.h.
//
//     for (const User& user : users) {
//         if (!budget.take(AnswerBudget::sizeOf(user)))
//             break;
#pragma once

#include "model/messages/TextMessageSet.h"
#include "serialization/ArgItem.h"

class AnswerBudget
{
public:
    // Fits into a frame in every form.
    static constexpr qsizetype Total = TextMessageSet::MaxSerializedSize;

    // What an entry of a map from ids to bytes or lists takes beside their content.
    static constexpr qsizetype SizeOfAnIdAndAHeader = 1 + sizeof(qint64) + arg_item::CountedHeaderSize;

    explicit AnswerBudget(qsizetype total = Total) : m_total(total) {}

    // The bytes that a record takes in a list. For a TextMessage, its serializedSize() is cheaper.
    template<class Record>
    static qsizetype sizeOf(const Record& record)
    {
        return arg_item::CountedHeaderSize + record.toByteArray().size();
    }

    template<class Records>
    static qsizetype sizeOfAll(const Records& records)
    {
        qsizetype size = 0;
        for (const auto& record : records)
            size += sizeOf(record);
        return size;
    }

    // What no answer can hold is to be passed over: it would stand in the way of all that follows, for good.
    bool canNeverHold(qsizetype size) const { return size > m_total; }

    [[nodiscard]] bool take(qsizetype size)
    {
        if (size > m_total - m_taken)
            return false;
        m_taken += size;
        return true;
    }

    qsizetype total() const { return m_total; }
    qsizetype taken() const { return m_taken; }
    void beginAnew() { m_taken = 0; }

private:
    qsizetype m_total;
    qsizetype m_taken = 0;
};
