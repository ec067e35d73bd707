// The status of a response, with the words that its status line carries.
#pragma once

#include "common/EnumValue.h"

// A status code as a small value type. The enumerators give the numbers, the rows give each its
// name and phrase, and the class tests work on the number alone, so they also hold for a code that
// has no row.
class HttpResponseStatusCode : public EnumValue<HttpResponseStatusCode, qint16>
{
public:
    // The underlying type is the same qint16 that is passed to the base class. Each enumerator has
    // its row below, so a new one needs a row too, or its status line carries only the word of its
    // class.
    enum Value : qint16 {
        Continue = 100,
        SwitchingProtocols = 101,
        Ok = 200,
        Created = 201,
        Accepted = 202,
        NonAuthoritativeInformation = 203,
        // HTTP allows no body with this status.
        NoContent = 204,
        ResetContent = 205,
        // For an answer that holds only the range asked for.
        PartialContent = 206,
        MultipleChoices = 300,
        MovedPermanently = 301,
        Found = 302,
        // What HttpResponse::redirect falls back to. The client fetches the new address with GET,
        // whatever the method of the first request was.
        SeeOther = 303,
        // Counts as a redirection by its number, though it sends the client nowhere, so
        // HttpResponse::redirect would let it pass unchanged.
        NotModified = 304,
        UseProxy = 305,
        // Unlike 303, it has the client repeat the same method and body at the new address.
        TemporaryRedirect = 307,
        BadRequest = 400,
        // The client has not proved who it is; 403 is for one who is refused regardless.
        Unauthorized = 401,
        PaymentRequired = 402,
        Forbidden = 403,
        NotFound = 404,
        MethodNotAllowed = 405,
        NotAcceptable = 406,
        ProxyAuthenticationRequired = 407,
        RequestTimeout = 408,
        Conflict = 409,
        Gone = 410,
        LengthRequired = 411,
        PreconditionFailed = 412,
        RequestEntityTooLarge = 413,
        RequestUriTooLarge = 414,
        UnsupportedMediaType = 415,
        // The counterpart of 206, for a range that lies outside the content.
        RequestedRangeNotSatisfiable = 416,
        ExpectationFailed = 417,
        TooManyRequests = 429,
        // Set by HttpRequestContext when the work for a request fails before an answer is sent.
        InternalServerError = 500,
        NotImplemented = 501,
        BadGateway = 502,
        ServiceUnavailable = 503,
        GatewayTimeout = 504,
        HttpVersionNotSupported = 505,
    };

    // Adds the phrase for the status line to the number and name of the base. The two texts
    // differ: "NotFound" is the name, "Not Found" the phrase.
    struct Row : EnumRow
    {
        const char* reasonPhrase;
    };
    // The inner braces of a row fill the EnumRow, the last text is the phrase. reasonPhrase
    // searches from the top and takes the first match.
    static constexpr Row rows[] = {
        {{Continue, "Continue"}, "Continue"},
        {{SwitchingProtocols, "SwitchingProtocols"}, "Switching Protocols"},
        {{Ok, "Ok"}, "OK"},
        {{Created, "Created"}, "Created"},
        {{Accepted, "Accepted"}, "Accepted"},
        {{NonAuthoritativeInformation, "NonAuthoritativeInformation"}, "Non-Authoritative Information"},
        {{NoContent, "NoContent"}, "No Content"},
        {{ResetContent, "ResetContent"}, "Reset Content"},
        {{PartialContent, "PartialContent"}, "Partial Content"},
        {{MultipleChoices, "MultipleChoices"}, "Multiple Choices"},
        {{MovedPermanently, "MovedPermanently"}, "Moved Permanently"},
        {{Found, "Found"}, "Found"},
        {{SeeOther, "SeeOther"}, "See Other"},
        {{NotModified, "NotModified"}, "Not Modified"},
        {{UseProxy, "UseProxy"}, "Use Proxy"},
        {{TemporaryRedirect, "TemporaryRedirect"}, "Temporary Redirect"},
        {{BadRequest, "BadRequest"}, "Bad Request"},
        {{Unauthorized, "Unauthorized"}, "Unauthorized"},
        {{PaymentRequired, "PaymentRequired"}, "Payment Required"},
        {{Forbidden, "Forbidden"}, "Forbidden"},
        {{NotFound, "NotFound"}, "Not Found"},
        {{MethodNotAllowed, "MethodNotAllowed"}, "Method Not Allowed"},
        {{NotAcceptable, "NotAcceptable"}, "Not Acceptable"},
        {{ProxyAuthenticationRequired, "ProxyAuthenticationRequired"}, "Proxy Authentication Required"},
        {{RequestTimeout, "RequestTimeout"}, "Request Time-out"},
        {{Conflict, "Conflict"}, "Conflict"},
        {{Gone, "Gone"}, "Gone"},
        {{LengthRequired, "LengthRequired"}, "Length Required"},
        {{PreconditionFailed, "PreconditionFailed"}, "Precondition Failed"},
        {{RequestEntityTooLarge, "RequestEntityTooLarge"}, "Request Entity Too Large"},
        {{RequestUriTooLarge, "RequestUriTooLarge"}, "Request-URI Too Large"},
        {{UnsupportedMediaType, "UnsupportedMediaType"}, "Unsupported Media Type"},
        {{RequestedRangeNotSatisfiable, "RequestedRangeNotSatisfiable"}, "Requested range not satisfiable"},
        {{ExpectationFailed, "ExpectationFailed"}, "Expectation Failed"},
        {{TooManyRequests, "TooManyRequests"}, "Too Many Requests"},
        {{InternalServerError, "InternalServerError"}, "Internal Server Error"},
        {{NotImplemented, "NotImplemented"}, "Not Implemented"},
        {{BadGateway, "BadGateway"}, "Bad Gateway"},
        {{ServiceUnavailable, "ServiceUnavailable"}, "Service Unavailable"},
        {{GatewayTimeout, "GatewayTimeout"}, "Gateway Time-out"},
        {{HttpVersionNotSupported, "HttpVersionNotSupported"}, "HTTP Version not supported"},
    };

    // Not explicit, so a bare enumerator can be passed wherever a status is expected. A response
    // whose status nobody sets is 200.
    constexpr HttpResponseStatusCode(Value value = Ok) : EnumValue(value) {}

    // Integer division drops the last two digits, so each of these tests covers a full hundred:
    // 399 / 100 is 3, 400 / 100 is 4.
    bool isInformational() const { return value() / 100 == 1; }
    bool isSuccess() const { return value() / 100 == 2; }
    bool isRedirection() const { return value() / 100 == 3; }
    bool isClientError() const { return value() / 100 == 4; }
    bool isServerError() const { return value() / 100 == 5; }

    // A code without a row gets the word of its class.
    QByteArray reasonPhrase() const;

    // Without its line end.
    QByteArray statusLine() const;

    QString toString() const;
};
