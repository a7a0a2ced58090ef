#include "app/convert/actions/shellword.h"

#include <algorithm>

QByteArray shellWord(const QString& text)
{
    const auto isPlain = [](QChar letter) {
        return (letter.unicode() < 128 && letter.isLetterOrNumber()) ||
               QLatin1String("_-+.,/%").contains(letter);
    };
    QByteArray word = text.toUtf8();
    if (!text.isEmpty() && std::all_of(text.begin(), text.end(), isPlain))
        return word;
    return '\'' + word.replace('\'', "'\\''") + '\'';
}

QByteArray colourWords(const std::array<uint8_t, 4>& colour)
{
    return QByteArray::number(colour[0]) + ' ' + QByteArray::number(colour[1]) + ' ' +
           QByteArray::number(colour[2]);
}
