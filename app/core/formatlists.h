// The formats as combo boxes and file dialogs list them.
#pragma once

#include <QMap>
#include <QPair>
#include <QStringList>
#include <vector>

struct TVK_FORMATINFO;

typedef QMap<QString, int> FormatFilters;  // entry of a file dialog's filter, format index
typedef QPair<QString, int> FormatEntry;   // label, format index

std::vector<TVK_FORMATINFO> writableFormats();  // all of them, sorted

// The short names of the formats that the user wants to be offered. Empty means all.
QStringList offeredFormats();
void setOfferedFormats(const QStringList& names);

// The offered formats, each once. The most used ones come first only when
// the user's settings ask for that too.
QList<FormatEntry> formatList(bool mostUsedFirst, bool withExtensions);

QString formatLabel(int format);  // as in the list; empty if the format cannot be written

QString getFormatFilter(FormatFilters& filters, bool writable);
