/*
 * Turns spooled bytes into a JSON object, or into one string of it, and answers the call itself
 * when that fails. Both readers take the same path: a check of the raw size, a place if the text
 * is large, parsing here or on the pool, and then the caller's step. The result travels as a value
 * or an error, because work on the pool must not touch the call.
 */
#include "http_request_processor/api/JsonBody.h"

#include "http_server_core/HttpRequest.h"

#include <QJsonDocument>

#include <variant>

namespace JsonBody {
namespace {

constexpr qsizetype MaxSizeForMainThread = 16 * 1024;

template<class T>
using ValueOrError = std::variant<T, JsonResponse>;

// A long string costs its length. Values in their millions would cost thirty times theirs.
qsizetype sizeOutsideStrings(const QByteArray& bytes)
{
    // For {"a":1}, which has 7 bytes, this gives 5: the opening quote still counts as outside, the
    // letter and the closing quote do not.
    qsizetype size = 0;
    bool isInString = false;
    // The byte after a backslash is skipped, so an escaped quote does not end the string.
    for (qsizetype i = 0; i < bytes.size(); ++i) {
        size += !isInString;
        if (bytes[i] == '"')
            isInString = !isInString;
        else if (isInString && bytes[i] == '\\')
            ++i;
    }
    return size;
}

template<class T>
ValueOrError<T> parse(SpooledBytes* spooledBytes, T (*extract)(const QJsonObject&))
{
    const QByteArray bytes = spooledBytes->readAll();
    // Must come before the parser, whose memory it limits: one long text passes, a body of the
    // same size made of small values does not.
    if (sizeOutsideStrings(bytes) > MaxSize)
        return tooLargeError();
    QJsonParseError error;
    const QJsonDocument document = QJsonDocument::fromJson(bytes, &error);
    if (error.error != QJsonParseError::NoError)
        return JsonResponse::jsonParseError(error);
    return ValueOrError<T>(std::in_place_index<0>, extract(document.object()));
}

template<class T>
void readUpTo(qsizetype maxSize, const ApiCall& call, const std::shared_ptr<SpooledBytes>& bytes,
              T (*extract)(const QJsonObject&), ApiCall::Step<T> then)
{
    const auto goOn = [then = std::move(then)](const ApiCall& call, const ValueOrError<T>& parsed) {
        if (const auto* error = std::get_if<JsonResponse>(&parsed))
            call.answer(*error);
        else
            then(call, std::get<T>(parsed));
    };
    if (bytes->size() > maxSize)
        return call.answer(tooLargeError());
    // As text each byte may take two, so a body of 1 MiB counts as 2 MiB, which is just what needs
    // no place. Therefore read() never waits for one, and only long message texts do.
    const qsizetype sizeAsText = bytes->size() * qsizetype(sizeof(QChar));
    call.runWithPlaceFor(sizeAsText, [=](const ApiCall& call) {
        call.onPoolUnless<ValueOrError<T>>(
            bytes->size() <= MaxSizeForMainThread, [=] { return parse(bytes.get(), extract); }, goOn);
    });
}

// An escape can name half a surrogate pair, which has no UTF-8.
QString withoutLoneSurrogates(QString text)
{
    // A valid pair is stepped over as a whole. A lone half is replaced one for one, so the length
    // stays the same.
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text.at(i).isHighSurrogate() && i + 1 < text.size() && text.at(i + 1).isLowSurrogate())
            ++i;
        else if (text.at(i).isSurrogate())
            text[i] = QChar::ReplacementCharacter;
    }
    return text;
}

} // namespace

void read(const ApiCall& call, ApiCall::Step<QJsonObject> then)
{
    const auto whole = [](const QJsonObject& json) { return json; };
    readUpTo<QJsonObject>(MaxSize, call, call.request().body()->bytes(), whole, std::move(then));
}

void readMessageText(const ApiCall& call, const std::shared_ptr<SpooledBytes>& bytes,
                     ApiCall::Step<QString> then)
{
    const auto content = [](const QJsonObject& json) {
        return withoutLoneSurrogates(json["content"].toString());
    };
    readUpTo<QString>(MaxSizeWithMessageText, call, bytes, content, std::move(then));
}

JsonResponse tooLargeError()
{
    return JsonResponse::jsonParseError({.offset = 0, .error = QJsonParseError::DocumentTooLarge});
}

} // namespace JsonBody
