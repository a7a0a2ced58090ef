/*
 * Sets, loads and saves the look of the thumbnail cells. Single options run through a StoredOption
 * table, while lists are kept under numbered keys such as customLabel-1, labelColor-0 and
 * formatColor-0. labelColors and labelBColors run parallel to thumbLabels and are resized with it.
 * The constructor and load() both end by filling the hash from formatColors, because
 * getFileFormatColor() looks only there. An entry is keyed by its format's index if it has one,
 * else by its bare extension.
 */
#include "app/filelist/delegates/itemappearance.h"

#include <QSettings>

#include "app/core/settings/colorsetting.h"
#include "app/core/settings/settingshelper.h"
#include "app/core/settings/storedoption.h"
#include "libtvk/api/formats.h"

namespace {

typedef ItemAppearance Look;

const char defaultLabels[] = "1 55 2 39 54 ";
const int mostFormatColors = 256;

const QVector<StoredOption<Look>>& options()
{
    const OptionRange pixels = {0, 1000};
    static const QVector<StoredOption<Look>> options = {
        {"useLabelSpacing", &Look::useLabelSpacing, true},
        {"labelAlign", &Look::labelAlign, 1},
        {"labelFont", &Look::labelFont, QFont()},
        {"overlayIcons", &Look::overlayIcons, 0xffffu},
        {"itemSpacing", &Look::itemSpacing, 0, pixels},
        {"useShadow", &Look::useShadow, true},
        {"borderSize", &Look::borderSize, 1, pixels},
        {"useThumbBackColor", &Look::useThumbBackColor, true},
        {"thumbBorderSize", &Look::thumbBorderSize, 3, pixels},
        {"thumbPadding", &Look::thumbPadding, 10, pixels},
        {"useFormatColor", &Look::useFormatColor, true},
    };
    return options;
}

// There is no default column: load() passes an invalid QColor as the default, and save() skips
// colours that are invalid.
const struct {
    const char* key;
    QColor Look::*member;
} colours[] = {
    {"borderColor", &Look::borderColor},
    {"thumbBackColor", &Look::thumbBackColor},
    {"thumbBorderColor", &Look::thumbBorderColor},
    {"defaultLabelColor", &Look::defaultLabelColor},
    {"defaultLabelBColor", &Look::defaultLabelBColor},
    {"selectedColor", &Look::selectedColor},
};

// Its length sets the number of user-defined lines: the constructor appends one label per entry,
// and load() uses the same index for both lists, so customLabels must not grow beyond it.
const char* const customTemplates[] = {
    "{EXIF:Focal Length}mm f/{EXIF:F-Number} {EXIF:Exposure Time}s {EXIF:ISO Value}iso",
    "{Width}x{Height} - {Size KB}", "", "", ""};

const struct {
    const char* format;
    QRgb background;
} formatBackgrounds[] = {
    {"jpeg", qRgb(237, 237, 202)}, {"gif", qRgb(220, 235, 220)},  {"png", qRgb(232, 222, 220)},
    {"bmp", qRgb(227, 227, 255)},  {"tiff", qRgb(192, 197, 235)}, {"tga", qRgb(230, 255, 255)},
    {"iff", qRgb(247, 235, 235)},  {"sgi", qRgb(247, 237, 242)},  {"pcx", qRgb(235, 230, 230)},
    {"psd", qRgb(255, 255, 227)},  {"pcd", qRgb(235, 215, 235)},  {"psp", qRgb(237, 208, 163)},
    {"pict", qRgb(202, 202, 255)}, {"xpm", qRgb(242, 227, 227)},  {"xbm", qRgb(216, 216, 216)},
    {"pbm", qRgb(191, 191, 182)},  {"pgm", qRgb(207, 207, 197)},  {"ppm", qRgb(235, 225, 159)},
    {"ras", qRgb(255, 255, 227)},  {"wmf", qRgb(187, 187, 187)},  {"emf", qRgb(212, 212, 212)},
    {"ico", qRgb(217, 247, 227)},  {"cur", qRgb(217, 247, 227)},  {"ani", qRgb(217, 247, 227)},
    {"fpx", qRgb(229, 255, 255)},  {"jp2", qRgb(237, 237, 202)},
};

QVector<int> numbers(const QString& text)
{
    QVector<int> numbers;
    // Without SkipEmptyParts the blank at the end of the stored text would add a 0, which is also
    // what toInt() makes of a part that is no number.
    for (const QString& part : text.split(' ', Qt::SkipEmptyParts))
        numbers.append(part.toInt());
    return numbers;
}

QString formatText(const char* format)
{
    return QString("[%1]").arg(format);
}

int formatIndex(const QString& extension)
{
    if (!extension.startsWith('['))
        return -1;
    // For "[jpeg]", six characters long, this takes the four from position 1: "jpeg".
    return tvkFormatGetIndex(extension.mid(1, extension.size() - 2).toLatin1());
}

QColor colourOf(const QString& text)
{
    // "237 237 202" gives three parts and a colour. An empty text gives one part and hence an
    // unset colour.
    const QStringList levels = text.split(' ');
    return levels.size() == 3 ? QColor(levels[0].toInt(), levels[1].toInt(), levels[2].toInt()) : QColor();
}

// Parses "extension,background colour,text colour".
Look::FormatColor parseFormatColor(const QString& text)
{
    // split() gives at least one part even for an empty text, so parts[0] exists; value() gives an
    // empty text for colours that are missing.
    const QStringList parts = text.split(',');
    return {parts[0], formatIndex(parts[0]), colourOf(parts.value(1)), colourOf(parts.value(2))};
}

QVector<Look::FormatColor> defaultFormatColors()
{
    QVector<Look::FormatColor> colors;
    for (const auto& entry : formatBackgrounds) {
        const QString name = formatText(entry.format);
        colors.append({name, formatIndex(name), entry.background, QColor()});
    }
    return colors;
}

QVector<Look::FormatColor> readFormatColors(const QSettings& store)
{
    QVector<Look::FormatColor> colors;
    for (int i = 0; i < mostFormatColors; ++i) {
        const QVariant value = store.value(QString("formatColor-%1").arg(i));
        // The first gap ends the list: with keys 0, 1 and 3, the last is not read.
        if (!value.isValid())
            break;
        // QSettings reads an unquoted value with commas as a list.
        colors.append(parseFormatColor(value.toStringList().join(',')));
    }
    return colors.isEmpty() ? defaultFormatColors() : colors;
}

QString indexKey(int formatIndex)
{
    return QString("ext-%1").arg(formatIndex);
}

QString keyOf(const Look::FormatColor& color)
{
    if (color.formatIndex >= 0)
        return indexKey(color.formatIndex);
    // "*.jpg" loses two characters and ".jpg" one, so both are found as "jpg".
    return color.extension.mid(color.extension.startsWith('*') ? 2 : color.extension.startsWith('.') ? 1 : 0);
}

}  // namespace

ItemAppearance::ItemAppearance() : thumbLabels(numbers(defaultLabels))
{
    resetOptions(*this, options());
    for (const char* const text : customTemplates)
        customLabels.append(text);
    labelColors.resize(thumbLabels.size());
    labelBColors.resize(thumbLabels.size());
    formatColors = defaultFormatColors();
    buildFileFormatColorCache();
}

void ItemAppearance::load(QSettings& store)
{
    const SettingsHelper group(store, "Appearance");
    readOptions(*this, options(), store);
    for (const auto& colour : colours)
        this->*colour.member = loadColorSetting(store, colour.key, QColor(), false);
    // These keys count from 1: customLabel-1 holds customLabels[0]. The colour keys below count
    // from 0.
    for (int i = 0; i < customLabels.size(); ++i)
        customLabels[i] = store.value(QString("customLabel-%1").arg(i + 1), customTemplates[i]).toString();
    thumbLabels = numbers(store.value("thumbLabels", defaultLabels).toString());
    // Follows the reading of thumbLabels, since the loop indexes the three lists alike.
    labelColors.resize(thumbLabels.size());
    labelBColors.resize(thumbLabels.size());
    for (int i = 0; i < thumbLabels.size(); ++i) {
        labelColors[i] = loadColorSetting(store, QString("labelColor-%1").arg(i), QColor(), false);
        labelBColors[i] = loadColorSetting(store, QString("labelBColor-%1").arg(i), QColor(), false);
    }
    formatColors = readFormatColors(store);
    buildFileFormatColorCache();
}

void ItemAppearance::save(QSettings& store) const
{
    const SettingsHelper group(store, "Appearance");
    writeOptions(*this, options(), store);
    for (const auto& colour : colours)
        if ((this->*colour.member).isValid())
            saveColorSetting(store, colour.key, this->*colour.member, false);
    for (int i = 0; i < customLabels.size(); ++i)
        store.setValue(QString("customLabel-%1").arg(i + 1), customLabels[i]);
    QString lines;
    for (int i = 0; i < thumbLabels.size(); ++i) {
        lines += QString::number(thumbLabels[i]) + ' ';
        // value() gives an invalid colour past the end, so a colour list shorter than thumbLabels
        // is allowed.
        if (labelColors.value(i).isValid())
            saveColorSetting(store, QString("labelColor-%1").arg(i), labelColors[i], false);
        if (labelBColors.value(i).isValid())
            saveColorSetting(store, QString("labelBColor-%1").arg(i), labelBColors[i], false);
    }
    store.setValue("thumbLabels", lines);
    // Numbered without gaps, as readFormatColors() needs. The format index is not stored;
    // parseFormatColor() finds it again from the name in brackets.
    for (int i = 0; i < formatColors.size(); ++i) {
        const FormatColor& color = formatColors[i];
        const QStringList parts = {color.extension, colorText(color.backColor), colorText(color.textColor)};
        store.setValue(QString("formatColor-%1").arg(i), parts.join(','));
    }
}

void ItemAppearance::buildFileFormatColorCache()
{
    m_formatColorCache.clear();
    // Of two entries with the same key, such as "*.jpg" and "jpg", the later one replaces the
    // earlier.
    for (const FormatColor& color : formatColors)
        m_formatColorCache.insert(keyOf(color), color);
}

ItemAppearance::FormatColor ItemAppearance::getFileFormatColor(const QString& extension,
                                                               int formatIndex) const
{
    // The extension goes before the format and is passed without a dot, as keyOf() strips it. With
    // formatIndex -1 the second key is "ext--1", which keyOf() does not build from an index, so
    // the result is an empty FormatColor.
    const auto found = m_formatColorCache.find(extension.toLower());
    return found != m_formatColorCache.end() ? *found : m_formatColorCache.value(indexKey(formatIndex));
}
