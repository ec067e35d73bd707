// How every message class takes its fields from a list, which anybody may have sent.
#include "client_server_protocol/impl/MessageItems.h"
#include "client_server_protocol/messages/All.h"
#include "common/ReadBudget.h"

namespace client_server_protocol {

class FieldReader
{
public:
    FieldReader(ArgReader& reader, qint64 itemCount) : m_reader(reader), m_itemCount(itemCount) {}

    bool hasSeenSecret() const { return m_hasSeenSecret; }

    // Compiled once for each type of field, not once for each of several hundred fields.
    template<class T>
    Q_NEVER_INLINE void operator()(T& value, const char*, const FieldOptions& options)
    {
        m_hasSeenSecret |= holdsSecret<T>;
        if (m_reader.hasError())
            return;
        if (options.readIf && !options.readIf(m_itemCount)) {
            if constexpr (std::is_arithmetic_v<T>)
                value = T(options.otherwise);
            return;
        }

        if (options.hasEmptyItemBefore)
            m_reader.nextByteArrayView();
        readItem(m_reader, value);
        if constexpr (Nullable<T>) {
            if (options.mustNotBeNull && value.m_isNull)
                m_reader.fail(UnreadableRecordText);
        }
        if (m_reader.hasError())
            doWithout(value, options);
        if (options.hasEmptyItemAfter)
            m_reader.skip();
    }

private:
    template<class T>
    void doWithout(T& value, const FieldOptions& options)
    {
        value = initialValue<T>(options);
        if (!options.isOptional)
            return;
        m_reader.forgive();
        if constexpr (requires { value = T::fromByteArray(QByteArray()); })
            value = T::fromByteArray(QByteArray());
    }

    ArgReader& m_reader;
    const qint64 m_itemCount;
    bool m_hasSeenSecret = false;
};

namespace {

// These log what the reader missed, and not the list that they were given.
bool isLoggedByReaderError(NetworkMessageType type)
{
    using enum NetworkMessageType::Value;

    return type == HandshakeRequest || type == DeleteUserSessionRequest || type == RemoteControlEnabledEvent
           || type == SetTextMessageUserReactionRequest;
}

QString quoted(const QString& text)
{
    return QDebug::toString(text);
}

QString complaintAbout(NetworkMessageType type, const ArgList& args, const ArgReader& reader,
                       bool mayHoldSecret)
{
    if (isLoggedByReaderError(type))
        return quoted(reader.errorText());
    return "Wrong args: "
           + quoted(mayHoldSecret ? args.toStringWithoutValues(ArgList::MaxLoggedLength)
                                  : args.toString(ArgList::MaxLoggedLength));
}

// The line is logged in the name of the class, as if it had written its reader itself.
void logRefusal(NetworkMessageType type, const QString& refusal)
{
    const QByteArray className = "client_server_protocol::" + type.name().toLatin1();
    const QByteArray function = "static " + className + " " + className + "::fromArgs(const ArgList&)";
    QMessageLogger(__FILE__, __LINE__, function).critical().noquote() << refusal;
}

} // namespace

bool NetworkMessage::read(const ArgList& args)
{
    const ReadBudget budget(args.data().size());
    ArgReader reader(args);
    readHead(reader);
    FieldReader fields(reader, args.size());
    readFields(fields);
    if (budget.isOverdrawn())
        reader.fail("Too many elements"); // also where a record has passed over the failure

    m_isNull = false;
    if (isNeverRefused())
        return true;

    const QString refusal =
        reader.hasError() ? complaintAbout(m_type, args, reader, fields.hasSeenSecret()) : finishReading();
    if (!refusal.isEmpty())
        logRefusal(m_type, refusal);
    return refusal.isEmpty();
}

#define DEFINE_READING(code, Name)                                                                           \
    void Name::readFields(FieldReader& reader)                                                               \
    {                                                                                                        \
        eachField(*this, reader);                                                                            \
    }

NETWORK_MESSAGE_TYPES(DEFINE_READING)

} // namespace client_server_protocol
