// The type of an item of an ArgList: the byte that stands in front of it.
#pragma once

#include "common/EnumValue.h"

// clang-format off
class ArgType : public EnumValue<ArgType>
{
public:
    enum Value : qint8 {
        Invalid, Bool, Int8, UInt8, Int16, UInt16, Int32, UInt32, Int64, UInt64, Float, Double,
        Int8List, UInt8List, Int16List, UInt16List, Int32List, UInt32List, Int64List, UInt64List,
        FloatList, DoubleList, ArgList, BitArray, ByteArray, ByteArrayList, String, StringList,
        Point, PointF, Size, SizeF, Line, LineF, Rect, RectF,
    };
    static constexpr EnumRow rows[] = {
        {Invalid, "Invalid"},       {Bool, "Bool"},
        {Int8, "Int8"},             {UInt8, "UInt8"},           {Int16, "Int16"},         {UInt16, "UInt16"},
        {Int32, "Int32"},           {UInt32, "UInt32"},         {Int64, "Int64"},         {UInt64, "UInt64"},
        {Float, "Float"},           {Double, "Double"},
        {Int8List, "Int8List"},     {UInt8List, "UInt8List"},   {Int16List, "Int16List"}, {UInt16List, "UInt16List"},
        {Int32List, "Int32List"},   {UInt32List, "UInt32List"}, {Int64List, "Int64List"}, {UInt64List, "UInt64List"},
        {FloatList, "FloatList"},   {DoubleList, "DoubleList"},
        {ArgList, "ArgList"},       {BitArray, "BitArray"},     {ByteArray, "ByteArray"}, {ByteArrayList, "ByteArrayList"},
        {String, "String"},         {StringList, "StringList"},
        {Point, "Point"},           {PointF, "PointF"},         {Size, "Size"},           {SizeF, "SizeF"},
        {Line, "Line"},             {LineF, "LineF"},           {Rect, "Rect"},           {RectF, "RectF"},
    };
    static constexpr const char* unknownNumberText = nullptr;

    constexpr ArgType(Value value = Invalid) : EnumValue(value) {}
};

// The types that can stand in a list, each with the C++ type of its values. The others are names only.
// A row gives ArgList its appendName and getName, ArgReader its nextName, ArgMap its insertName and getName.
#define ARG_VALUE_TYPES(X)                                                                                   \
    X(Bool, bool)                                                                                            \
    X(Int8, qint8)                  X(UInt8, quint8)                                                         \
    X(Int16, qint16)                X(UInt16, quint16)                                                       \
    X(Int32, qint32)                X(UInt32, quint32)                                                       \
    X(Int64, qint64)                X(UInt64, quint64)                                                       \
    X(Float, float)                 X(Double, double)                                                        \
    X(Int8List, QList<qint8>)       X(UInt8List, QList<quint8>)                                              \
    X(Int16List, QList<qint16>)     X(UInt16List, QList<quint16>)                                            \
    X(Int32List, QList<qint32>)     X(UInt32List, QList<quint32>)                                            \
    X(Int64List, QList<qint64>)     X(UInt64List, QList<quint64>)                                            \
    X(FloatList, QList<float>)      X(DoubleList, QList<double>)                                             \
    X(ArgList, ArgList)             X(ByteArray, QByteArray)                                                 \
    X(String, QString)              X(StringList, QStringList)                                               \
    X(Point, QPoint)                X(Size, QSize)                  X(Rect, QRect)
// clang-format on

class ArgList;
class QPoint;
class QRect;
class QSize;

template<class T>
inline constexpr ArgType::Value argTypeOf = ArgType::Invalid;

#define ARG_TYPE_OF(Name, T)                                                                                 \
    template<>                                                                                               \
    inline constexpr ArgType::Value argTypeOf<T> = ArgType::Name;
ARG_VALUE_TYPES(ARG_TYPE_OF)
#undef ARG_TYPE_OF

template<class T>
concept ArgValue = argTypeOf<T>
!= ArgType::Invalid;
