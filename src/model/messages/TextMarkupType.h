// How a client renders the text of a message.
#pragma once

#include "common/EnumValue.h"

class TextMarkupType : public EnumValue<TextMarkupType>
{
public:
    enum Value : qint8 { TextPlain = 1, TextHtml, TextMarkdown, TextCode, TextLatex };
    static constexpr EnumRow rows[] = {
        {TextPlain, "TextPlain"}, {TextHtml, "TextHtml"},   {TextMarkdown, "TextMarkdown"},
        {TextCode, "TextCode"},   {TextLatex, "TextLatex"},
    };

    constexpr TextMarkupType(Value value = TextPlain) : EnumValue(value) {}
};
