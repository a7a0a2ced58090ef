/*
 * Resets, loads and saves the view settings through tables that tie a settings key to a member and
 * its default. The constructor, load() and save() pass these tables to shared functions, so a new
 * option needs only a member and a table row. The two extension lists are not in the tables and
 * are handled by hand in each of the three places.
 */
#include "app/filelist/settings/itemviewsettings.h"

#include "app/core/settings/storedoption.h"

namespace {

typedef ItemViewSettings View;

const char tooltipTemplate[] = "<b>{Filename}</b><br>{Modified Date} - {EXIF:Date taken}<br>{Size KB} Kib";

const QVector<StoredOption<View>>& options()
{
    static const QVector<StoredOption<View>> options = {
        {"onTheFly", &View::onTheFly, false},
        {"sizeInBytes", &View::sizeInBytes, false},
        {"commentField", &View::commentField, 0},
        {"sort", &View::sort, View::Name},
        {"sortOrder", &View::sortOrder, Qt::AscendingOrder, {0, 1}},
        {"sortNameMethod", &View::sortNameMethod, 0},
        {"mixFileFolder", &View::mixFileFolder, false},
        {"folderAlphabeticalSorting", &View::folderAlphabeticalSorting, false},
        {"recognizeByExt", &View::recognizeByExt, true},
        {"showHiddenFiles", &View::showHiddenFiles, true},
        {"showCompanionFiles", &View::showCompanionFiles, true},
        {"filter", &View::filter, View::Custom},
        {"customFilter", &View::customFilter, 0xfeffu},
        {"thumbnailFilter", &View::thumbnailFilter, 0xfffbu},
        {"viewAs", &View::viewAs, 1},
        {"layout", &View::layout, -1},
        {"useTooltips", &View::useTooltips, true},
        {"tooltips", &View::tooltips, tooltipTemplate},
        {"titleBarTemplate", &View::titleBarTemplate, ""},
    };
    return options;
}

// These options are reset and loaded like the others, but save() leaves them out, so a value has
// to get into the store by other means.
const QVector<StoredOption<View>>& neverWrittenOptions()
{
    static const QVector<StoredOption<View>> options = {
        {"allowCustomOrder", &View::allowCustomOrder, true},
        {"useFileDateWhenNoExif", &View::useFileDateWhenNoExif, false},
    };
    return options;
}

const QStringList webPages = {"htm", "html", "mht", "mhtml", "xml", "xhtml",
                              "eml", "nws",  "url", "svg",   "svgz"};

}  // namespace

ItemViewSettings::ItemViewSettings() : custom1Ext(webPages)
{
    // The numbers and flags have no initializers in the class, so one that is missing from both
    // tables would stay indeterminate.
    resetOptions(*this, options());
    resetOptions(*this, neverWrittenOptions());
}

void ItemViewSettings::load(QSettings& store)
{
    readOptions(*this, options(), store);
    readOptions(*this, neverWrittenOptions(), store);
    // Without its key, the first list falls back to the web pages, as in the constructor, and the
    // second becomes empty.
    custom1Ext = store.value("custom1Ext", webPages).toStringList();
    custom2Ext = store.value("custom2Ext").toStringList();
}

void ItemViewSettings::save(QSettings& store) const
{
    writeOptions(*this, options(), store);
    store.setValue("custom1Ext", custom1Ext);
    store.setValue("custom2Ext", custom2Ext);
}
