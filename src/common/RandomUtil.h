// Random values that are fit to be secrets. They come from the operating system: Qt's global generator can
// be predicted from its earlier output, which any user could collect in the form of session ids.
#pragma once

#include <QByteArray>
#include <QString>

namespace RandomUtil {

QByteArray randomByteArray(int size);

// Letters and digits, a letter first, without those that are mistaken for each other ("1IlLO0").
QString randomPassword(int length);

// True with the given probability, from 0 (never) to 1 (always).
bool randomDecision(double probability);

} // namespace RandomUtil
