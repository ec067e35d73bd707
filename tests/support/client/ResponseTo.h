// ResponseTo<LoginRequest> is LoginResponse: the class of an answer follows from the name of the request.
#pragma once

#include "client_server_protocol/NetworkMessageType.h"

#include <string_view>

// clang-format off
namespace client_server_protocol {
// Forward declarations are enough here, since the types are only named.
#define DECLARE_MESSAGE(code, Name) class Name;
NETWORK_MESSAGE_TYPES(DECLARE_MESSAGE)
#undef DECLARE_MESSAGE
} // namespace client_server_protocol

namespace response_to_impl {

// Left without a definition, so a code that is not in the list does not compile.
template<int Code> struct ClassOf;
#define CLASS_OF(code, Name) template<> struct ClassOf<code> { using Type = client_server_protocol::Name; };
NETWORK_MESSAGE_TYPES(CLASS_OF)
#undef CLASS_OF

struct Row { int code; std::string_view name; };
// Keeps the name as text, which lets responseCode() compare names at compile time.
#define ROW(code, Name) {code, #Name},
inline constexpr Row rows[] = {NETWORK_MESSAGE_TYPES(ROW)};
#undef ROW
// clang-format on

constexpr int responseCode(int requestCode)
{
    constexpr std::string_view request = "Request";
    constexpr std::string_view response = "Response";
    std::string_view stem;
    for (const Row& row : rows) {
        // Cuts off the ending: LoginRequest has 12 characters, less 7 leaves Login.
        if (row.code == requestCode)
            stem = row.name.substr(0, row.name.size() - request.size());
    }
    for (const Row& row : rows) {
        // The length must fit exactly, 5 + 8 = 13 for LoginResponse. Otherwise a longer name with
        // the same beginning and ending would match too.
        if (row.name.size() == stem.size() + response.size() && row.name.starts_with(stem)
            && row.name.ends_with(response))
            return row.code;
    }
    return 0;
}

} // namespace response_to_impl

// A request needs a static Type that converts to int in a constant expression.
template<class Request>
using ResponseTo = typename response_to_impl::ClassOf<response_to_impl::responseCode(Request::Type)>::Type;
