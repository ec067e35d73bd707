#include "common/ToStringHelper.h"

#include "common/StringUtil.h"

ToStringHelper::ToStringHelper(const QString& className, const QString& baseText) : m_className(className)
{
    if (!baseText.isEmpty())
        append(QString(), extractToStringBody(baseText));
}

ToStringHelper ToStringHelper::forMethod(const char* signature, const QString& baseText)
{
    return ToStringHelper(StringUtil::shortClassNameFromFullMethodName(signature), baseText);
}

QString ToStringHelper::extractToStringBody(const QString& text)
{
    const qsizetype bracket = text.indexOf('[');
    return bracket > 0 && text.endsWith(']') ? text.sliced(bracket + 1).chopped(1) : text;
}

ToStringHelper& ToStringHelper::append(const QString& name, const QString& value)
{
    constexpr QStringView unprintedEnding = u".toString()";
    const QStringView label =
        QStringView(name).chopped(name.endsWith(unprintedEnding) ? unprintedEnding.size() : 0);

    const bool isFirst = !std::exchange(m_hasPairs, true);
    if (isFirst && (label == u"m_isNull" || label == u"isNull()")) {
        m_isNull = value == u"true";
        return *this;
    }
    if (!m_body.isEmpty())
        m_body += ", ";
    if (!label.isEmpty())
        m_body.append(label).append('=');
    m_body += value;
    return *this;
}

ToStringHelper& ToStringHelper::append(const QString& name, const char* value)
{
    return append(name, QString::fromUtf8(value));
}

QString ToStringHelper::toString() const
{
    return m_className + '[' + (m_isNull ? QStringLiteral("Null") : m_body) + ']';
}
