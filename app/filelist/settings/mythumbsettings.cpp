/*
 * Keeps the file lists' global options, gives them their defaults and moves them to and from
 * QSettings. Plain options are rows of tables with key, member and fallback; the constructor,
 * load() and save() walk the same tables, so keys and defaults agree. Colours, open actions and
 * colour labels have loops of their own. load() ends by copying the description, rating and label
 * options to the metadata code, and these copies stay as they are until the next load(). Built-in
 * names are translated both in the constructor and in load(), with the language of that moment.
 */
#include "app/filelist/settings/mythumbsettings.h"

#include <QCoreApplication>

#include "app/core/settings/colorsetting.h"
#include "app/core/settings/generalsettings.h"
#include "app/core/settings/settingshelper.h"
#include "app/core/settings/storedoption.h"
#include "app/meta/description.h"
#include "app/meta/options.h"

namespace {

typedef MyThumbSettings Thumbs;
typedef MyThumbSettings::MetadataSettings Metadata;
typedef MyThumbSettings::ColorLabel Label;

// One row for each plain option of the "Browser" group. The keys have no prefix, so the table fits
// only while load() or save() has that group open. A new row is reset, read and written without
// further code. As a static inside a function, the table is built at the first call and not at
// program start.
const QVector<StoredOption<Thumbs>>& browserOptions()
{
    const OptionRange sizes = {0, 9999};
    static const QVector<StoredOption<Thumbs>> options = {
        {"useThumbSize", &Thumbs::useThumbSize, true},
        {"customThumbSize", &Thumbs::customThumbSize, QSize(96, 96), sizes},
        {"thumbSize", &Thumbs::thumbSize, QSize(128, 96), sizes},
        {"thumbsPerColumn", &Thumbs::thumbsPerColumn, 4},
        {"tagReset", &Thumbs::tagReset, 3},
        {"selectOnEnterFolder", &Thumbs::selectOnEnterFolder, false},
        {"newFilesAtBottom", &Thumbs::newFilesAtBottom, true},
        {"rotationKeepDate", &Thumbs::rotationKeepDate, true},
        {"rotationChangeExif", &Thumbs::rotationChangeExif, false},
        {"rotationUseLossless", &Thumbs::rotationUseLossless, true},
        {"toolBar", &Thumbs::toolBar, true},
        {"statusBar", &Thumbs::statusBar, true},
        {"smallToolBar", &Thumbs::smallToolBar, true},
        {"showPaneTitle", &Thumbs::showPaneTitle, true},
        {"vTabs", &Thumbs::vTabs, true},
        {"use4VideoThumb", &Thumbs::use4VideoThumb, true},
        {"use4Thumb", &Thumbs::use4Thumb, true},
        {"useRating", &Thumbs::useRating, true},
        {"scrollPerThumb", &Thumbs::scrollPerThumb, true},
        {"keyDelayedPrev", &Thumbs::keyDelayedPrev, false},
        {"catMatchAll", &Thumbs::catMatchAll, false},
        {"catMode", &Thumbs::catMode, 0},
        {"searchFlags", &Thumbs::searchFlags, 0xffffu},
        {"statusBarFlags", &Thumbs::statusBarFlags, 15},
        {"statusBarDate", &Thumbs::statusBarDate, 1},
        {"statusBarMargin", &Thumbs::statusBarMargin, 1},
        {"toolbarFlags", &Thumbs::toolbarFlags, 127},
        {"categoryStatus", &Thumbs::categoryStatus, ""},
        {"littleBarVersion", &Thumbs::littleBarVersion, 0},
        {"scanHeaders", &Thumbs::scanHeaders, 0},
        {"favShowFiles", &Thumbs::favShowFiles, false},
        {"favSetFocus", &Thumbs::favSetFocus, false},
        {"audioVolume", &Thumbs::audioVolume, 100},
        {"templateXMP", &Thumbs::templateXMP, false},
    };
    return options;
}

// Apart from the other options because colours go through loadColorSetting() and
// saveColorSetting(). The fallback serves twice: the constructor assigns it, and load() passes it
// on for reading.
const struct {
    const char* key;
    QColor Thumbs::*member;
    QRgb fallback;
} colours[] = {
    {"folderColor1", &Thumbs::folderColor1, qRgb(255, 255, 170)},
    {"folderColor2", &Thumbs::folderColor2, qRgb(255, 200, 74)},
    {"folderColor3", &Thumbs::folderColor3, qRgb(197, 140, 0)},
    {"folderColor4", &Thumbs::folderColor4, qRgb(250, 210, 105)},
    {"folderColor5", &Thumbs::folderColor5, qRgb(172, 140, 53)},
    {"prevBackColor", &Thumbs::prevBackColor, qRgb(241, 241, 241)},
};

// The index is the number in the key, so openActions[3], which is 1, is the default of
// "openAction_3". The constructor copies all entries into openAction, which has room for 7: more
// would run past its end, and fewer would leave the rest unset.
const int openActions[] = {2, 2, 2, 1, 2, 1, 1};

// These keys carry their own group names, so they are read and written after the "Browser" group
// is closed. The rows fill the nested metadata member, not the settings object itself.
const QVector<StoredOption<Metadata>>& keywordOptions()
{
    static const QVector<StoredOption<Metadata>> options = {
        {"Keywords/import", &Metadata::importKeywords, true},
        {"Keywords/updateFileChanged", &Metadata::updateFileChanged, false},
        {"Keywords/export", &Metadata::exportKeywords, false},
        {"Keywords/applyParent", &Metadata::applyParent, false},
        {"Keywords/exportFlags", &Metadata::exportFlags, 1u},
        {"Keywords/readHierarchical", &Metadata::readHierarchical, true},
        {"Keywords/writeHierarchical", &Metadata::writeHierarchical, false},
        {"Keywords/characters", &Metadata::characters, 0u},
        {"Keywords/updateSidecar", &Metadata::updateSidecar, false},
        {"Keywords/useFilenameXmp", &Metadata::useFilenameXmp, true},
        {"Keywords/sidecarJPEG", &Metadata::sidecarJPEG, true},
        {"Keywords/sidecarPNG", &Metadata::sidecarPNG, true},
        {"Keywords/sidecarRAW", &Metadata::sidecarRAW, true},
        {"Keywords/sidecarMovie", &Metadata::sidecarMovie, true},
        {"Keywords/sidecarOther", &Metadata::sidecarOther, true},
        {"Keywords/importFace", &Metadata::importFace, false},
        {"XMP/xmpRating", &Metadata::xmpRating, false},
        {"XMP/xmpLabel", &Metadata::xmpLabel, false},
        {"XMP/xmpComment", &Metadata::xmpComment, false},
    };
    return options;
}

// Stands outside keywordOptions() because save() writes that whole table, while this key is only
// read. The constructor and load() therefore handle it separately with setOption().
const StoredOption<Metadata> useOtherKeywords = {"Keywords/useOther", &Metadata::useOther, false};

// The three codec numbers come with a range from 0 to 27; the switches have none. These keys, too,
// name their own groups.
const QVector<StoredOption<Thumbs>>& textOptions()
{
    const OptionRange codePages = {0, 27};
    static const QVector<StoredOption<Thumbs>> options = {
        {"IPTC/defaultCodec", &Thumbs::defaultCodec, 0, codePages},
        {"IPTC/utf8Save", &Thumbs::utf8Save, true},
        {"Metadata/commentCodec", &Thumbs::commentCodec, 0, codePages},
        {"Metadata/useUtf8ForDescription", &Thumbs::useUtf8ForDescription, false},
        {"Metadata/forceUtf8ForDescription", &Thumbs::forceUtf8ForDescription, false},
        {"Metadata/exifCodec", &Thumbs::exifCodec, 26, codePages},
    };
    return options;
}

// The index is the rating, from 0 to 5. QT_TRANSLATE_NOOP only marks the texts for translation;
// translated() looks them up at run time, when a language can be installed.
const char* const ratings[] = {
    QT_TRANSLATE_NOOP("@default", "Unrated"), QT_TRANSLATE_NOOP("@default", "Poor"),
    QT_TRANSLATE_NOOP("@default", "Fair"),    QT_TRANSLATE_NOOP("@default", "Average"),
    QT_TRANSLATE_NOOP("@default", "Good"),    QT_TRANSLATE_NOOP("@default", "Excellent"),
};

// The read names are the label texts that other programs write into files.
const struct {
    // The index in this table is the label's number, which also stands in the settings keys, so
    // entries must keep their places and new ones belong at the end. The first read name is also
    // the default text to write. Entry 0 has no read names: both pointers are null.
    const char *name, *read[2];
} labels[] = {
    {QT_TRANSLATE_NOOP("@default", "Uncolored"), {}},
    {QT_TRANSLATE_NOOP("@default", "Important"),
     {QT_TRANSLATE_NOOP("@default", "Red"), QT_TRANSLATE_NOOP("@default", "Select")}},
    {QT_TRANSLATE_NOOP("@default", "Work"),
     {QT_TRANSLATE_NOOP("@default", "Yellow"), QT_TRANSLATE_NOOP("@default", "Second")}},
    {QT_TRANSLATE_NOOP("@default", "Personal"),
     {QT_TRANSLATE_NOOP("@default", "Green"), QT_TRANSLATE_NOOP("@default", "Approved")}},
    {QT_TRANSLATE_NOOP("@default", "To do"),
     {QT_TRANSLATE_NOOP("@default", "Blue"), QT_TRANSLATE_NOOP("@default", "Review")}},
    {QT_TRANSLATE_NOOP("@default", "Later"),
     {QT_TRANSLATE_NOOP("@default", "Purple"), QT_TRANSLATE_NOOP("@default", "To Do")}},
    {QT_TRANSLATE_NOOP("@default", "Orange"), {"Orange", "6"}},
    {QT_TRANSLATE_NOOP("@default", "Grey"), {"Grey", "7"}},
    {QT_TRANSLATE_NOOP("@default", "Black"), {"Black", "8"}},
    {QT_TRANSLATE_NOOP("@default", "White"), {"White", "9"}},
};

// The context must be the one used in QT_TRANSLATE_NOOP above, or no translation is found and the
// text comes back unchanged.
QString translated(const char* text)
{
    return QCoreApplication::translate("@default", text);
}

QStringList translatedRatings()
{
    QStringList names;
    for (const char* const name : ratings)
        names += translated(name);
    return names;
}

// Builds the built-in labels in the current language, which GeneralSettings must know by then.
// name and label start equal; load() may replace label, and shownName() falls back on name when
// label is empty.
QVector<Label> defaultLabels()
{
    const bool isEnglish = MySingleton<GeneralSettings>::instance().language == "en";
    QVector<Label> list;
    for (const auto& label : labels) {
        // The text to write is not translated, so the default is the same word in every language.
        // For entry 0 the null pointer gives an empty text.
        Label entry = {translated(label.name), translated(label.name), {}, label.read[0]};
        // The English names are recognised in any language, and translations follow them: label 1
        // gets "Red", "Select" and then both words translated. In English the second loop would
        // only repeat the first.
        for (const char* const text : label.read)
            if (text)
                entry.read += text;
        for (const char* const text : label.read)
            if (text && !isEnglish)
                entry.read += translated(text);
        list.append(entry);
    }
    return list;
}

// Lays the stored values over the defaults, so a missing key leaves the built-in value. The keys
// are full paths, so no settings group may be open here.
QVector<Label> readLabels(const QSettings& store)
{
    QVector<Label> list = defaultLabels();
    for (int i = 0; i < list.size(); ++i) {
        const QString number = QString::number(i);
        list[i].label = store.value("ColorLabel/label_" + number, list[i].label).toString();
        // Label 0 means "no label": it has a name to show, but no texts to read or write. save()
        // skips them too.
        if (i == 0)
            continue;
        list[i].read = store.value("ColorLabel/read_" + number, list[i].read).toStringList();
        list[i].write = store.value("ColorLabel/write_" + number, list[i].write).toString();
    }
    // An older version kept the names in a list.
    const QString olderName = store.value("Browser/colorLabel").toStringList().value(0);
    // Without the older key the list is empty, value(0) gives an empty string, and the name read
    // above stays.
    if (!olderName.isEmpty())
        list[0].label = olderName;
    return list;
}

// A plain function, so the metadata code can call it without holding a settings object. It asks
// the singleton at each call and so uses the labels of that moment, unlike the copied names.
int colourLabel(const QString& xmpLabel)
{
    return MySingleton<MyThumbSettings>::instance().colourLabelOf(xmpLabel);
}

// Hands over copies, so it must run after everything it copies has been read. The user's rating
// names replace the built-in ones as a whole once that list is not empty. The label names keep
// their order, so a number from colourLabel() is an index into them.
void tellMetadata(const Thumbs& settings)
{
    Description::s_useUtf8 = settings.useUtf8ForDescription || settings.forceUtf8ForDescription;
    metaOptions.ratingNames = settings.ratingLabel.isEmpty() ? settings.ratingNames : settings.ratingLabel;
    metaOptions.colourLabelNames.clear();
    for (const Label& label : settings.colorLabels)
        metaOptions.colourLabelNames += label.shownName();
    metaOptions.colourLabel = colourLabel;
}

}  // namespace

// An int or bool member that is in no table and not set here would hold an undefined value.
// viewSettings and appearance are left to their own constructors.
MyThumbSettings::MyThumbSettings() : colorLabels(defaultLabels()), catFirst(false)
{
    resetOptions(*this, browserOptions());
    resetOptions(*this, textOptions());
    resetOptions(metadata, keywordOptions());
    setOption(metadata, useOtherKeywords, useOtherKeywords.fallback);
    std::copy(std::begin(openActions), std::end(openActions), openAction);
    for (const auto& colour : colours)
        this->*colour.member = colour.fallback;
    ratingNames = translatedRatings();
}

void MyThumbSettings::load(QSettings& store)
{
    {
        // The inner block ends the group. The keys read after it begin with their own group names
        // and would otherwise be looked up below "Browser".
        const SettingsHelper group(store, "Browser");
        viewSettings.load(store);
        readOptions(*this, browserOptions(), store);
        for (const auto& colour : colours)
            this->*colour.member = loadColorSetting(store, colour.key, colour.fallback, false);
        for (int i = 0; i < int(std::size(openActions)); ++i)
            openAction[i] = store.value(QString("openAction_%1").arg(i), openActions[i]).toInt();
        // Stored as a number: anything but 0 means true, and a text that is no number counts as 0.
        catFirst = store.value("catFirst", 0).toInt() != 0;
        ratingLabel = store.value("ratingLabel").toStringList();
        // Made anew, since the language may have changed since the constructor ran.
        ratingNames = translatedRatings();
    }
    appearance.load(store);
    readOptions(metadata, keywordOptions(), store);
    setOption(metadata, useOtherKeywords, store.value(useOtherKeywords.key, useOtherKeywords.fallback));
    readOptions(*this, textOptions(), store);
    colorLabels = readLabels(store);
    tellMetadata(*this);
}

// Writes under the keys that load() reads. ratingNames is left out because it follows from the
// language. The copies held by the metadata code are not renewed here.
void MyThumbSettings::save(QSettings& store) const
{
    {
        const SettingsHelper group(store, "Browser");
        viewSettings.save(store);
        writeOptions(*this, browserOptions(), store);
        for (const auto& colour : colours)
            saveColorSetting(store, colour.key, this->*colour.member, false);
        for (int i = 0; i < int(std::size(openActions)); ++i)
            store.setValue(QString("openAction_%1").arg(i), openAction[i]);
        store.setValue("ratingLabel", ratingLabel);
    }
    appearance.save(store);
    writeOptions(metadata, keywordOptions(), store);
    writeOptions(*this, textOptions(), store);
    for (int i = 0; i < colorLabels.size(); ++i) {
        const QString number = QString::number(i);
        store.setValue("ColorLabel/label_" + number, colorLabels[i].label);
        if (i == 0)
            continue;
        store.setValue("ColorLabel/read_" + number, colorLabels[i].read);
        store.setValue("ColorLabel/write_" + number, colorLabels[i].write);
    }
}

// Compares the whole text, case included, and takes the first label that has it. With the English
// defaults "Second" gives 2 and "To Do" gives 5, although label 4 is called "To do", as only the
// read names count. An empty text gives 0 even if a stored list of read names contains an empty
// entry.
int MyThumbSettings::colourLabelOf(const QString& xmpLabel) const
{
    for (int i = 1; i < colorLabels.size(); ++i)
        if (!xmpLabel.isEmpty() && colorLabels[i].read.contains(xmpLabel))
            return i;
    return 0;
}
