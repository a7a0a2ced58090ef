/*
 * Turns the library's formats into sorted lists and into the texts of combo boxes and file
 * dialogs. wantedFormats() narrows the writable formats by the names in the settings, and
 * mostUsedFormats() supplies a short head to put before them. formatList() removes the repetitions
 * that this causes; getFormatFilter() keeps them.
 */
#include "app/core/formatlists.h"

#include <QSettings>
#include <algorithm>

#include "app/core/helper.h"
#include "app/core/settings/generalsettings.h"
#include "app/core/singleton.h"
#include "libtvk/api/formats.h"

namespace {

typedef std::vector<TVK_FORMATINFO> Formats;

const char offeredFormatsKey[] = "General/formats";

// The pointer to member selects the property to test, Writable or Readable. Formats whose info
// cannot be fetched are left out.
template <class Flag>
Formats sortedFormats(Flag TVK_FORMATINFO::*isAble)
{
    Formats formats;
    TVK_FORMATINFO info;
    for (int i = 0; i < tvkCount(); ++i) {
        if (!tvkFormatGetInfo(i, &info) && info.*isAble)
            formats.push_back(info);
    }
    // Stable, so formats that SortItem() finds equal stay in the library's order.
    std::stable_sort(formats.begin(), formats.end(), Helper::SortItem);
    return formats;
}

Formats wantedFormats()
{
    const QStringList wanted = offeredFormats();
    Formats formats = writableFormats();
    const auto isUnwanted = [&](const TVK_FORMATINFO& format) {
        return !wanted.isEmpty() && !wanted.contains(format.Name);
    };
    formats.erase(std::remove_if(formats.begin(), formats.end(), isUnwanted), formats.end());
    return formats;
}

// Empty if the user has limited the list of formats anyway.
Formats mostUsedFormats()
{
    const QStringList wanted = offeredFormats();
    const int fewFormats = 4;
    Formats formats;
    TVK_FORMATINFO info;
    for (const char* const name : {"bmp", "jpeg", "png", "tiff", "webp"}) {
        // With no stored names all five can appear, with 1 to 4 none, and with 5 or more only
        // those that are stored. The info is filled before Writable is read.
        if ((wanted.isEmpty() || (wanted.size() > fewFormats && wanted.contains(name))) &&
            !tvkFormatGetInfo(tvkFormatGetIndex(name), &info) && info.Writable)
            formats.push_back(info);
    }
    return formats;
}

// The most used formats come first, and appear again in the full list.
Formats formatsToSaveIn()
{
    Formats formats = mostUsedFormats();
    const Formats all = wantedFormats();
    formats.insert(formats.end(), all.begin(), all.end());
    return formats;
}

QString formatLabel(const TVK_FORMATINFO& format, bool withExtensions)
{
    // A file dialog treats the text in the last parentheses as patterns.
    QString description = format.Description;
    // "Scan (old) & new" becomes "Scan [old] - new", which leaves the parentheses to the patterns
    // added below. Qt's widgets would take "&" as the mark of a shortcut key.
    description.replace('(', '[').replace(')', ']').replace('&', '-').replace('\'', ' ');
    QStringList patterns;
    for (const char* const extension : format.Extensions) {
        if (!*extension)
            break;
        patterns += QString("*.") + extension;
    }
    if (patterns.isEmpty())
        return description;
    // The extensions "jpg" and "jpeg" with the description "Photo" give "JPG - Photo (*.jpg
    // *.jpeg)".
    const QString label = QString(format.Extensions[0]).toUpper() + " - " + description;
    return withExtensions ? label + " (" + patterns.join(' ') + ')' : label;
}

}  // namespace

std::vector<TVK_FORMATINFO> writableFormats()
{
    return sortedFormats(&TVK_FORMATINFO::Writable);
}

QStringList offeredFormats()
{
    QStringList names =
        MySingleton<GeneralSettings>::instance().store().value(offeredFormatsKey).toStringList();
    // Left in, an empty name would turn "no restriction" into a list of one, by which
    // wantedFormats() would filter.
    names.removeAll({});  // "formats=" in the file
    return names;
}

void setOfferedFormats(const QStringList& names)
{
    MySingleton<GeneralSettings>::instance().store().setValue(offeredFormatsKey, names);
}

QList<FormatEntry> formatList(bool mostUsedFirst, bool withExtensions)
{
    const bool hasHead = mostUsedFirst && MySingleton<GeneralSettings>::instance().showMostUsedFormat;
    QList<FormatEntry> entries;
    for (const TVK_FORMATINFO& format : hasHead ? formatsToSaveIn() : wantedFormats()) {
        const FormatEntry entry(formatLabel(format, withExtensions), format.Index);
        // Label and index must both agree, so different formats with the same label all remain.
        if (!entries.contains(entry))
            entries += entry;
    }
    return entries;
}

QString formatLabel(int format)
{
    TVK_FORMATINFO info;
    return !tvkFormatGetInfo(format, &info) && info.Writable ? formatLabel(info, false) : QString();
}

QString getFormatFilter(FormatFilters& filters, bool writable)
{
    QStringList entries;
    for (const TVK_FORMATINFO& format :
         writable ? formatsToSaveIn() : sortedFormats(&TVK_FORMATINFO::Readable)) {
        entries += formatLabel(format, true);
        // A repeated format stores the same pair again, so both of its entries in the dialog lead
        // to one index.
        filters[entries.last()] = format.Index;
    }
    return entries.join(";;");
}
