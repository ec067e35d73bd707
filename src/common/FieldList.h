#pragma once

#include "common/SizeLimit.h"

#include <QtGlobal>

#include <type_traits>

// What a field may say about itself besides its type and name. Most fields need none of this.
struct FieldOptions
{
    // In the byte form
    qint64 initial = 0;                         // the value of a number in a null object
    bool (*readIf)(qint64 itemCount) = nullptr; // it is read only from lists of such a length;
    qint64 otherwise = 0;                       // after any other, a number has this value
    bool isOptional = false;                    // missing or mistyped, it is initial, or a record of no bytes
    bool mustNotBeNull = false;                 // a null record counts as unreadable
    bool hasEmptyItemBefore = false;            // an always empty ByteArray stands in front of it
    bool hasEmptyItemAfter = false;             // the same behind it, where nobody reads it

    // In the log text
    const char* label = nullptr;    // its name there, in place of "m_" and its own
    const char* sizeAs = nullptr;   // "size()" prints m_name.size() in place of the value
    bool isHidden = false;          // it is not printed
    bool isLoggedAfterNext = false; // it is printed behind the field that follows it

    // For texts, bytes and whatever holds some, in messages that clients send
    SizeLimit limit = SizeLimit();
};

template<int n>
bool atLeast(qint64 itemCount)
{
    return itemCount >= n;
}
template<int n>
bool exactly(qint64 itemCount)
{
    return itemCount == n;
}
template<int n>
bool anyBut(qint64 itemCount)
{
    return itemCount != n;
}

// Makes an immutable class of a list of fields, each written as (type, name) or (type, name, options).
// FIELD_LIST gives the class a getter and a member for every field, and eachField, which shows them one by
// one to a visitor. The class adds its constructors, with FIELD_PARAMETERS between their parentheses and
// FIELD_VALUES at the end of their initialisers.
// clang-format off
#define FIELD_LIST(...)                                                                                   \
public:                                                                                                   \
    FOR_EACH(FIELD_GETTER, __VA_ARGS__)                                                                   \
                                                                                                          \
private:                                                                                                  \
    template<class Self, class Visitor>                                                                   \
    static void eachField([[maybe_unused]] Self& self, [[maybe_unused]] Visitor& visit)                   \
    {                                                                                                     \
        FOR_EACH(FIELD_VISIT, __VA_ARGS__)                                                                \
    }                                                                                                     \
    FOR_EACH(FIELD_MEMBER, __VA_ARGS__)

#define FIELD_PARAMETERS(...) FOR_EACH_LISTED(FIELD_PARAMETER, __VA_ARGS__)
#define FIELD_VALUES(...) FOR_EACH(FIELD_VALUE, __VA_ARGS__)

#define FIELD_GETTER(Type, name, ...) PassedAs<Type> name() const { return m_##name; }
#define FIELD_MEMBER(Type, name, ...) Type m_##name = initialValue<Type>({__VA_ARGS__});
#define FIELD_PARAMETER(Type, name, ...) PassedAs<Type> name
#define FIELD_VALUE(Type, name, ...) , m_##name(name)
#define FIELD_VISIT(Type, name, ...)                                                                      \
    {                                                                                                     \
        static constexpr FieldOptions options{__VA_ARGS__};                                               \
        visit(self.m_##name, #name, options);                                                             \
    }

// clang-format on

// Numbers are passed by value, everything else by reference.
template<class T>
using PassedAs = std::conditional_t<std::is_arithmetic_v<T>, T, const T&>;

template<class T>
T initialValue(const FieldOptions& options)
{
    if constexpr (std::is_arithmetic_v<T>)
        return T(options.initial);
    else
        return T();
}

// FOR_EACH(macro, (a, b), (c))           macro(a, b) macro(c)
// FOR_EACH_LISTED(macro, (a, b), (c))    macro(a, b), macro(c)
//
// The preprocessor expands no macro within itself. So each step only leaves the call of the next one
// behind, and FOR_EACH_EXPAND goes over the text again until all are made: up to 14 items.
// clang-format off
#define FOR_EACH(macro, ...) __VA_OPT__(FOR_EACH_EXPAND(FOR_EACH_STEP(macro, FOR_EACH_BLANK, __VA_ARGS__)))
#define FOR_EACH_LISTED(macro, ...) \
    __VA_OPT__(FOR_EACH_EXPAND(FOR_EACH_STEP(macro, FOR_EACH_COMMA, __VA_ARGS__)))

#define FOR_EACH_STEP(macro, separator, item, ...) \
    macro item __VA_OPT__(separator() FOR_EACH_NEXT FOR_EACH_PARENTHESES (macro, separator, __VA_ARGS__))
#define FOR_EACH_NEXT() FOR_EACH_STEP
#define FOR_EACH_PARENTHESES ()
#define FOR_EACH_BLANK()
#define FOR_EACH_COMMA() ,

#define FOR_EACH_EXPAND(...) FOR_EACH_EXPAND_3(FOR_EACH_EXPAND_3(FOR_EACH_EXPAND_3(__VA_ARGS__)))
#define FOR_EACH_EXPAND_3(...) FOR_EACH_EXPAND_1(FOR_EACH_EXPAND_1(FOR_EACH_EXPAND_1(__VA_ARGS__)))
#define FOR_EACH_EXPAND_1(...) __VA_ARGS__
// clang-format on
