#include "common/DataLayerException.h"

#include "common/StringUtil.h"

DataLayerException::DataLayerException(const QString& location, const QString& message)
    : std::runtime_error(message.toStdString()),
      m_location(location)
{
}

QString DataLayerException::toString() const
{
    return StringUtil::shortClassNameFromFullMethodName(Q_FUNC_INFO) + " at " + m_location + " - "
           + QString::fromUtf8(what());
}
