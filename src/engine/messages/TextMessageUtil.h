// Makes the text of a message readable where no client renders it. In a text "@user#42" mentions a user, and
// "@@" stands for "@".
#pragma once

#include <QString>

class Engine;

class TextMessageUtil
{
public:
    explicit TextMessageUtil(const Engine* engine) : m_engine(engine) {}

    // "@user#42" becomes "@ann", or "@unknown42" when there is no such user.
    QString convertUserTagsToUserNames(const QString& text) const;

    // The greatest length up to the given one at which the text can be cut without splitting a tag. What is
    // left of a split one would mention somebody else.
    static qsizetype cutBetweenUserTags(QStringView text, qsizetype maxLength);

private:
    const Engine* m_engine;
};
