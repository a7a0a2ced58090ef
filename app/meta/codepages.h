// Converts 8-bit text by the code page numbers stored in the settings: 1 to 16 are ISO 8859-1 to -16, 17 to
// 25 Windows-1250 to -1258, 27 is Apple Roman, 26 and all above 27 are UTF-8, 0 is the locale's encoding.
#pragma once

#include <QString>

class QTextCodec;

const int windows1252CodePage = 19, utf8CodePage = 26;

QTextCodec* codecForPage(int page);
bool isAscii(const QByteArray& text);

// Text that is invalid in the code page is decoded as Windows-1252, which files often hold instead of UTF-8.
QString fromCodePage(const QByteArray& text, int page);
QByteArray toCodePage(const QString& text, int page);
