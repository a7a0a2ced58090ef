// The file dialogs for pictures, and the static utilities of the class Helper.
#pragma once

#include <QString>
#include <QStringList>

class QTextCodec;
class QWidget;
struct TVK_FORMATINFO;

QString getOpenImageFilename(QWidget* parent, const QString& folder);
QStringList getOpenImageFilenames(QWidget* parent, const QString& folder);

class Helper {
public:
    // Orders formats by their first extension; those without one come last, by description.
    static bool SortItem(const TVK_FORMATINFO& a, const TVK_FORMATINFO& b);

    // `format` gives the initial format, and returns the chosen one or -1.
    static QString getSaveFilename(QWidget* parent, const QString& path, int& format);

    // Text conversion, with the code-page numbers of codepages.h.
    static QTextCodec* getCodec(int codePage);
    static QString convert(const char* text, int codePage);
    static QByteArray convert(const QString& text, int codePage);

    static QString elide(const QString& path, int length);
};
