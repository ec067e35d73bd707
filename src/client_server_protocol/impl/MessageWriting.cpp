// How every message class turns its fields into a list.
#include "client_server_protocol/impl/MessageItems.h"
#include "client_server_protocol/messages/All.h"

namespace client_server_protocol {

class FieldWriter
{
public:
    explicit FieldWriter(ArgList& args) : m_args(args) {}

    template<class T>
    void operator()(const T& value, const char*, const FieldOptions& options)
    {
        if (options.hasEmptyItemBefore)
            m_args.appendByteArray(QByteArray());
        WireItem<T>::write(m_args, value);
        if (options.hasEmptyItemAfter)
            m_args.appendByteArray(QByteArray());
    }

private:
    ArgList& m_args;
};

ArgList NetworkMessage::toArgs() const
{
    ArgList args;
    writeHead(args);
    FieldWriter writer(args);
    writeFields(writer);
    return args;
}

#define DEFINE_WRITING(code, Name)                                                                           \
    void Name::writeFields(FieldWriter& writer) const                                                        \
    {                                                                                                        \
        eachField(*this, writer);                                                                            \
    }

NETWORK_MESSAGE_TYPES(DEFINE_WRITING)

} // namespace client_server_protocol
