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

private:
    const Engine* m_engine;
};
