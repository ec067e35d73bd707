// Holds the fields of a message against their limits. Whoever handles a message asks first:
//
//     if (const char* refusal = request.checkSizes().m_refusal)
//         return reply.refuse(refusal);
#pragma once

#include "common/FieldList.h"

namespace client_server_protocol {

struct SizeCheck
{
    const char* m_refusal = nullptr;           // what to tell the sender; null if there is nothing to refuse
    const char* m_fieldWithoutLimit = nullptr; // the name of one that lacks its limit, which a test looks for

    template<class T>
    void operator()(const T& value, const char* name, const FieldOptions& options)
    {
        if constexpr (holdsText<T>()) {
            if (!options.limit.isDeclared())
                m_fieldWithoutLimit = name;
            if (!m_refusal)
                m_refusal = options.limit.refusalOf(value);
        }
    }
};

} // namespace client_server_protocol
