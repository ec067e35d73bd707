// How every message class turns its fields into a list.
#include "client_server_protocol/impl/MessageItems.h"
#include "client_server_protocol/messages/All.h"

namespace client_server_protocol {

namespace {

template<class T>
qsizetype roughSizeOf(const T& value)
{
    qsizetype size = 0;
    if constexpr (std::derived_from<T, QString> || std::derived_from<T, QByteArray>) {
        size = value.size();
    } else if constexpr (requires { value.fields(); }) {
        forEachField(value.fields(), [&](const auto& field) { size += roughSizeOf(field); });
    } else if constexpr (requires { value.begin() != value.end(); }) {
        for (const auto& element : value)
            size += roughSizeOf(element);
    } else {
        size = std::max(sizeof(T), sizeof(qint64));
    }
    return size;
}

} // namespace

// Without a list it only measures.
class FieldWriter
{
public:
    explicit FieldWriter(ArgList* args) : m_args(args) {}

    qsizetype roughSize() const { return m_roughSize; }

    template<class T>
    void operator()(const T& value, const char*, const FieldOptions& options)
    {
        if (!m_args) {
            m_roughSize += roughSizeOf(value);
            return;
        }
        if (options.hasEmptyItemBefore)
            m_args->appendByteArray(QByteArray());
        WireItem<T>::write(*m_args, value);
        if (options.hasEmptyItemAfter)
            m_args->appendByteArray(QByteArray());
    }

private:
    ArgList* m_args;
    qsizetype m_roughSize = 0;
};

ArgList NetworkMessage::toArgs() const
{
    ArgList args;
    writeHead(args);
    FieldWriter writer(&args);
    writeFields(writer);
    return args;
}

qsizetype NetworkMessage::roughSize() const
{
    FieldWriter measurer(nullptr);
    writeFields(measurer);
    return measurer.roughSize();
}

#define DEFINE_WRITING(code, Name)                                                                           \
    void Name::writeFields(FieldWriter& writer) const                                                        \
    {                                                                                                        \
        eachField(*this, writer);                                                                            \
    }

NETWORK_MESSAGE_TYPES(DEFINE_WRITING)

} // namespace client_server_protocol
