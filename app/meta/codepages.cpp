/*
 * Converts text between QString and 8-bit code pages, which are chosen by a small page number.
 */
#include "app/meta/codepages.h"

#include <QTextCodec>
#include <algorithm>

// Pages 1 to 16 are the parts of ISO 8859, and 17 to 25 are Windows-1250 to Windows-1258, as 17 +
// 1233 = 1250. If Qt has no codec of that name, the locale's is used, so the result doesn't depend
// on the number being valid.
QTextCodec* codecForPage(int page)
{
    QTextCodec* codec = nullptr;
    if (page <= 0)
        codec = QTextCodec::codecForLocale();
    else if (page <= 16)
        codec = QTextCodec::codecForName("ISO 8859-" + QByteArray::number(page));
    else if (page <= 25)
        codec = QTextCodec::codecForName("Windows-" + QByteArray::number(page + 1233));
    else if (page == 27)
        codec = QTextCodec::codecForName("Apple Roman");
    else
        codec = QTextCodec::codecForName("UTF-8");
    return codec ? codec : QTextCodec::codecForLocale();
}

bool isAscii(const QByteArray& text)
{
    // Without the cast, bytes from 0x80 would be negative where char is signed, and pass.
    return std::all_of(text.begin(), text.end(), [](char c) { return uchar(c) < 0x80; });
}

QString fromCodePage(const QByteArray& text, int page)
{
    QTextCodec::ConverterState state;
    const QString decoded = codecForPage(page)->toUnicode(text.constData(), text.size(), &state);
    // One invalid or cut-off sequence has the whole text decoded anew as Windows-1252.
    if (state.invalidChars || state.remainingChars)
        return codecForPage(windows1252CodePage)->toUnicode(text);
    return decoded;
}

QByteArray toCodePage(const QString& text, int page)
{
    // The flag keeps Unicode codecs from writing a byte order mark.
    QTextCodec::ConverterState state(QTextCodec::IgnoreHeader);
    return codecForPage(page)->fromUnicode(text.constData(), text.size(), &state);
}
