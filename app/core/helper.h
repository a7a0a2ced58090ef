// Lists of formats, file dialogs for pictures, code pages, and the listing and shortening of paths.
#pragma once

#include <QMap>
#include <QPair>
#include <QString>
#include <QStringList>
#include <vector>

class QTextCodec;
class QWidget;
struct TVK_FORMATINFO;

typedef QMap<QString, int> FormatFilters;  // entry of a file dialog's filter, format index
typedef QPair<QString, int> FormatEntry;   // label, format index

std::vector<TVK_FORMATINFO> writableFormats();  // all of them, sorted

// Which of them the user wants to be offered, by their short names. None means all.
QStringList offeredFormats();
void setOfferedFormats(const QStringList& names);

// The offered formats, each once. The most used ones come first only when
// the user's settings ask for that too.
QList<FormatEntry> formatList(bool mostUsedFirst, bool withExtensions);

QString getFormatFilter(FormatFilters& filters, bool writable);
QString getOpenImageFilename(QWidget* parent, const QString& folder);
QStringList getOpenImageFilenames(QWidget* parent, const QString& folder);

// The pictures in the folder and in all folders below it. Links are followed, but no folder is listed twice.
QStringList listFolderFiles(const QString& folder);

class Helper {
public:
    // Formats by their first extension; those without one come last, by description.
    static bool SortItem(const TVK_FORMATINFO& a, const TVK_FORMATINFO& b);

    // The format is the one to begin with, then the chosen one, or -1.
    static QString getSaveFilename(QWidget* parent, const QString& path, int& format);

    // Texts under the code-page numbers of codepages.h.
    static QTextCodec* getCodec(int codePage);
    static QString convert(const char* text, int codePage);
    static QByteArray convert(const QString& text, int codePage);

    static QString elide(const QString& path, int length);
};
