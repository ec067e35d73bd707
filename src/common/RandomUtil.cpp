#include "common/RandomUtil.h"

#include <QRandomGenerator>

#include <string_view>
#include <vector>

QByteArray RandomUtil::randomByteArray(int size)
{
    if (size <= 0)
        return {};

    std::vector<quint32> words(size / sizeof(quint32) + 1);
    QRandomGenerator::system()->fillRange(words.data(), qsizetype(words.size()));
    return QByteArray(reinterpret_cast<const char*>(words.data()), size);
}

QString RandomUtil::randomPassword(int length)
{
    constexpr std::string_view classes[] = {"abcdefghijklmnopqrstuvwxyz", "ABCDEFGHIJKLMNOPQRSTUVWXYZ",
                                            "0123456789"};
    constexpr QLatin1String lookAlikes("1IlLO0");
    const auto oneOf = [](const auto& choices) {
        return choices[QRandomGenerator::system()->bounded(int(std::size(choices)))];
    };

    QString password;
    while (password.size() < length) {
        const QChar character = QLatin1Char(oneOf(oneOf(classes)));
        const bool isLeadingDigit = password.isEmpty() && character.isDigit();
        if (!isLeadingDigit && !lookAlikes.contains(character))
            password += character;
    }
    return password;
}

bool RandomUtil::randomDecision(double probability)
{
    return probability > QRandomGenerator::system()->generateDouble();
}
