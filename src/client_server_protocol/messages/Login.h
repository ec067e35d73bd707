// The first messages on a connection: the handshake, then the login or the return to an earlier session.
#pragma once

#include "client_server_protocol/Message.h"
#include "common/HostPort.h"
#include "model/sessions/ClientType.h"

class LoginResponseStatus : public EnumValue<LoginResponseStatus>
{
public:
    enum Value : qint8 {
        Success = 0,
        NoSuchUserError = 1,
        InvalidPasswordError = 2,
        UnknownError = 3,
        AccountIsNotActiveError = 4,
        DirectoryServerInvalidCredentialsError = 5,
        DirectoryServerUnavailableError = 6,
        DirectoryServerMisconfigurationError = 8,
        DirectoryServerDuplicateUsersError = 9,
        DirectoryServerUserSearchError = 10,
        DirectoryServerUnsupportedUserNameError = 11,
    };
    static constexpr EnumRow rows[] = {
        {Success, "Success"},
        {NoSuchUserError, "NoSuchUserError"},
        {InvalidPasswordError, "InvalidPasswordError"},
        {UnknownError, "UnknownError"},
        {AccountIsNotActiveError, "AccountIsNotActiveError"},
        {DirectoryServerInvalidCredentialsError, "DirectoryServerInvalidCredentialsError"},
        {DirectoryServerUnavailableError, "DirectoryServerUnavailableError"},
        {DirectoryServerMisconfigurationError, "DirectoryServerMisconfigurationError"},
        {DirectoryServerDuplicateUsersError, "DirectoryServerDuplicateUsersError"},
        {DirectoryServerUserSearchError, "DirectoryServerUserSearchError"},
        {DirectoryServerUnsupportedUserNameError, "DirectoryServerUnsupportedUserNameError"},
    };

    LoginResponseStatus(Value value = UnknownError) : EnumValue(value) {}

    // What a client tells its user, in English only.
    QString explanationText() const;
};

namespace client_server_protocol {

class InitConnectionStatus : public EnumValue<InitConnectionStatus>
{
public:
    enum Value : qint8 { StatusIsLoggedIn = 0, StatusLoginRequired = 1, StatusUnknownError = 3 };
    static constexpr const char* unknownNumberText = "Unexpected statusValue:";
    static constexpr const char* unnamedValueText = "Unexpected status:";
    static constexpr EnumRow rows[] = {
        {StatusIsLoggedIn, "StatusIsLoggedIn"},
        {StatusLoginRequired, "StatusLoginRequired"},
        {StatusUnknownError, "StatusUnknownError"},
    };

    InitConnectionStatus(Value value = StatusUnknownError) : EnumValue(value) {}
};

class HandshakeRequest : public Request
{
    REQUEST_FIELDS(HandshakeRequest, (qint32, clientProtocolVersion),
                   (HostPort, tarnelServerHostPort, .readIf = atLeast<3>, .limit = SizeLimit::OnlyCompared),
                   (FlatSet<qint16>, networkMessageTypesSupportedByClient, .readIf = atLeast<5>))

    // A client that names no address has an empty one, not a null one.
    QString finishReading() override
    {
        m_tarnelServerHostPort.m_isNull = false;
        return QString();
    }
};

class HandshakeResponse : public Response
{
    RESPONSE_FIELDS(HandshakeResponse, (qint16, minProtocolVersionSupportedByServer),
                    (qint16, maxProtocolVersionSupportedByServer), (HostPort, redirectHostPort),
                    (QByteArray, serverId, .readIf = atLeast<7>),
                    (FlatSet<qint16>, networkMessageTypesSupportedByServer, .readIf = atLeast<8>))

    // By an address that cannot be dialled the server tells the client to stay.
    QString finishReading() override
    {
        if (!m_redirectHostPort.isValid())
            m_redirectHostPort = HostPort();
        return QString();
    }
};

// Binds a new connection to the session of an earlier login.
REQUEST(InitConnectionRequest, (Secret<QByteArray>, userSessionId, .limit = SizeLimit::OnlyCompared));

class InitConnectionResponse : public BareResponse
{
    BARE_RESPONSE_FIELDS(InitConnectionResponse, (InitConnectionStatus, status))

public:
    using Status = InitConnectionStatus;
    static Status castToStatus(qint8 number) { return Status::fromInt(number); }
    static QString statusName(Status status) { return status.name(); }
};

REQUEST(LoginRequest, (QString, userName, .limit = SizeLimit::OnlyCompared),
        (Secret<QString>, password, .isHidden = true, .limit = SizeLimit::OnlyCompared),
        (ClientType, clientType, .readIf = atLeast<5>),
        (Secret<QString>, clientDeviceToken, .readIf = atLeast<5>, .limit = SizeLimit::JudgedByHandler),
        (bool, isClientSignedByProductionCertificate, .readIf = atLeast<6>, .otherwise = true));
BARE_RESPONSE(LoginResponse, (LoginResponseStatus, status), (Secret<QByteArray>, userSessionId),
              (qint64, userId, .readIf = atLeast<4>, .otherwise = -1),
              (bool, isCloudModeEnabled, .readIf = atLeast<5>));

REQUEST(LogoutRequest);
RESPONSE(LogoutResponse);

REQUEST(RenewWebApiAccessTokenRequest, (qint64, targetUserId), (qint64, expireUtcInMillis));
BARE_RESPONSE(RenewWebApiAccessTokenResponse, (Secret<QByteArray>, webApiAccessToken));

} // namespace client_server_protocol
