// 8-bit texts under the code-page numbers that the settings store: 1 to 16 are ISO 8859-1 to -16, 17 to 25
// Windows-1250 to -1258, 27 is Apple Roman, 26 and all above 27 are UTF-8, 0 is the locale's own.
#pragma once

#include <QString>

class QTextCodec;

const int utf8CodePage = 26;

QTextCodec* codecForPage(int page);

// Files often hold Western European texts where UTF-8 is expected: what is no UTF-8 is read as such.
QString fromCodePage(const QByteArray& text, int page);
QByteArray toCodePage(const QString& text, int page);
