// The room that is left in one answer, which has to fit into a frame. A handler loads one thing at a time and
// stops at the first that does not fit: so no request makes it read much more than it can send. The client
// finds the rest missing and asks again.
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
    static constexpr qsizetype Total = TextMessageSet::MaxSerializedSize;

    // What an entry of a map from ids to bytes or lists takes beside their content.
    static constexpr qsizetype SizeOfAnIdAndAHeader = 1 + sizeof(qint64) + arg_item::CountedHeaderSize;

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
    static bool canNeverHold(qsizetype size) { return size > Total; }

    [[nodiscard]] bool take(qsizetype size)
    {
        if (size > m_left)
            return false;
        m_left -= size;
        return true;
    }

private:
    qsizetype m_left = Total;
};
