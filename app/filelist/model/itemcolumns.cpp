/*
 * Turns a column number into its translated title, and an entry plus a column number into the text
 * of that cell. columnText() is the single dispatcher: it passes simple values straight through
 * and leaves the rest to the small formatters above it. An unknown or unsuitable value gives an
 * empty string, so a caller needs no check of its own. Two tables depend on the order of the
 * column enum, the titles and the IPTC dataset numbers, so a change to that enum must be mirrored
 * in both.
 */
#include "app/filelist/model/itemcolumns.h"

#include <QCoreApplication>
#include <QLocale>
#include <cmath>

#include "app/core/settings/viewsettings.h"
#include "app/filelist/items/itemdata.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "app/meta/path.h"

namespace {

typedef ItemViewSettings View;

// Indexed by column number, so the order must match the enum. The context is stored with each text
// because the same word can be translated separately in different contexts, as "Categories" is
// here. QT_TRANSLATE_NOOP only marks a text for the translation tools; columnTitle() does the
// translating.
const struct {
    const char *context, *title;
} titles[] = {
    {"ItemModel", QT_TRANSLATE_NOOP("ItemModel", "Name")},
    {"ItemModel", QT_TRANSLATE_NOOP("ItemModel", "No.")},
    {"ItemModel", QT_TRANSLATE_NOOP("ItemModel", "Info")},
    {"ItemModel", QT_TRANSLATE_NOOP("ItemModel", "Size")},
    {"ItemModel", QT_TRANSLATE_NOOP("ItemModel", "Modified date")},
    {"ItemModel", QT_TRANSLATE_NOOP("ItemModel", "Created date")},
    {"ItemModel", QT_TRANSLATE_NOOP("ItemModel", "EXIF Date Taken")},
    {"Info", QT_TRANSLATE_NOOP("Info", "Properties")},
    {"Info", QT_TRANSLATE_NOOP("Info", "Print size")},
    {"ItemModel", QT_TRANSLATE_NOOP("ItemModel", "Type")},
    {"Info", QT_TRANSLATE_NOOP("Info", "Rating")},
    {"Info", QT_TRANSLATE_NOOP("Info", "Colour label")},
    {"Info", QT_TRANSLATE_NOOP("Info", "Tag")},
    {"Info", QT_TRANSLATE_NOOP("Info", "Comment")},
    {"Info", QT_TRANSLATE_NOOP("Info", "Folder")},
    {"Info", QT_TRANSLATE_NOOP("Info", "Ratio")},
    {"Info", QT_TRANSLATE_NOOP("Info", "Width")},
    {"Info", QT_TRANSLATE_NOOP("Info", "Height")},
    {"Info", QT_TRANSLATE_NOOP("Info", "DPI")},
    {"Info", QT_TRANSLATE_NOOP("Info", "Extension")},
    {"InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Maker")},
    {"InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Model")},
    {"InfoExif", QT_TRANSLATE_NOOP("InfoExif", "ISO")},
    {"InfoExif", QT_TRANSLATE_NOOP("InfoExif", "ShutterSpeed")},
    {"InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Focal Length")},
    {"InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Aperture")},
    {"InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Latitude")},
    {"InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Longitude")},
    {"InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Caption")},
    {"InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Caption writer")},
    {"InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Headline")},
    {"InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Keywords")},
    {"InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Categories")},
    {"InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Byline")},
    {"InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Byline title")},
    {"InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Credit")},
    {"InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Source")},
    {"InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Copyright")},
    {"InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Contact")},
    {"InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "City")},
    {"InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Location")},
    {"InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "State")},
    {"InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Country")},
    {"InfoIptc", QT_TRANSLATE_NOOP("InfoIptc", "Object name")},
    {"ItemModel", QT_TRANSLATE_NOOP("ItemModel", "EXIF Date Modified")},
    {"Info", QT_TRANSLATE_NOOP("Info", "Categories")},
    {"InfoExif", QT_TRANSLATE_NOOP("InfoExif", "Exposure Time")},
};
// Catches a missing or surplus title, but not two titles in the wrong order.
static_assert(std::size(titles) == View::ColumnCount, "a title for each column");

// The IPTC dataset numbers of the columns from IptcCaption on.
const int iptcDatasets[] = {120, 122, 105, 25, 20, 80, 85, 110, 115, 116, 118, 90, 92, 95, 101, 5};

QString dateText(const QDateTime& date)
{
    if (!date.isValid())
        return {};
    const QLocale locale;
    return locale.toString(date.date(), QLocale::ShortFormat) + ' ' +
           locale.toString(date.time(), QLocale::LongFormat);
}

QString sizeText(const ItemData& item)
{
    // Empty files are left blank just like folders, so a blank cell does not tell them apart.
    const qint64 size = item.file().size();
    if (!size || item.isFolder())
        return {};
    // QLocale groups the digits, so 1234567 reads "1,234,567" in an English locale.
    if (MySingleton<MyThumbSettings>::instance().viewSettings.sizeInBytes)
        return QLocale().toString(size) + ' ';
    return fileSizeText(size);
}

QString propertiesText(const ItemData& item)
{
    // These have no values until pictureInfo() succeeds, so nothing may read them before the
    // check.
    int width, height, bits;
    if (!item.pictureInfo(width, height, bits))
        return {};
    const QString size = QString("%1x%2,").arg(width).arg(height);
    const int trueColour = 24, deepColour = 48;
    // Below 24 bits the number of colours is shown, so an 800x600 picture with 8 bits gives
    // "800x600,256". The qMax() prevents a shift by a negative count, which is undefined.
    if (bits < trueColour)
        return size + QString::number(1 << qMax(bits, 0));
    // From 24 to 47 bits the text is "16M"; from 48 bits on it is the depth itself, such as "#48".
    return size + (bits < deepColour ? QString("16M") : '#' + QString::number(bits));
}

struct Inches {
    double width, height;
};

Inches printSize(const PictureFacts& picture)
{
    // Both resolutions must be known, or both are replaced. Mixing a real value with the default
    // of 72 would distort the proportions: 720x360 pixels with only xdpi set count as 10x5 inches.
    const bool isKnown = picture.xdpi > 0 && picture.ydpi > 0;
    const double x = isKnown ? picture.xdpi : 72, y = isKnown ? picture.ydpi : 72;
    return {picture.width / x, picture.height / y};
}

QString printSizeText(const PictureFacts& picture)
{
    const bool inInches = MySingleton<ViewSettings>::instance().inchPrintSize();
    // Converts from inches, in which printSize() always answers: 3000x2400 pixels at 300 dpi are
    // 10x8 inches, shown in centimetres as "25.40x20.32".
    const double unit = inInches ? 1 : 2.54;
    const Inches size = printSize(picture);
    const char* const name = inInches ? QT_TRANSLATE_NOOP("Misc", "inches") : QT_TRANSLATE_NOOP("Misc", "cm");
    // The numbers get a decimal point in every locale, because %1 and %2 lack the L flag that
    // would localise them.
    return QString("%1x%2 %3")
        .arg(size.width * unit, 0, 'f', 2)
        .arg(size.height * unit, 0, 'f', 2)
        .arg(QCoreApplication::translate("Misc", name));
}

// Common ratios are written as people know them from paper and screens.
QString ratioText(const PictureFacts& picture)
{
    const struct {
        int width, height;
        const char* text;
    } ratios[] = {{2, 1, "1:2"}, {1, 2, "2:1"}, {3, 2, "2:3"}, {2, 3, "3:2"},
                  {4, 3, "3:4"}, {3, 4, "4:3"}, {5, 4, "4:5"}, {4, 5, "5:4"}};
    // Cross-multiplying compares exactly, without rounding, and qint64 keeps the products from
    // overflowing: 1920x1280 matches the 3 by 2 entry since 1920 * 2 equals 1280 * 3. One pixel
    // more or less is no match and falls through to the decimal form.
    for (const auto& ratio : ratios)
        if (qint64(picture.width) * ratio.height == qint64(picture.height) * ratio.width)
            return ratio.text;
    // Two significant digits of width divided by height: 1920x1080 gives "1.8".
    return QString::number(double(picture.width) / picture.height, 'g', 2);
}

QString degreesText(double degrees)
{
    // Exactly zero stands for no position, so a place right on the equator or the prime meridian
    // shows no text for that coordinate.
    if (degrees == 0)
        return {};
    // Rounds once, before splitting, so that a carry reaches the minutes and degrees; rounding the
    // seconds last could show 60.00 of them. For -33.8568 this gives 12188448, which splits into
    // 33 degrees, 51 minutes and 24.48 seconds. The sign is taken from the original value.
    const qint64 hundredths = std::llround(std::fabs(degrees) * 360000);  // of an arc second
    return QString::fromUtf8("%1%2° %3' %4\"")
        .arg(degrees < 0 ? '-' : '+')
        .arg(hundredths / 360000)
        .arg(hundredths / 6000 % 60)
        .arg(double(hundredths % 6000) / 100, 0, 'f', 2);
}

QString commentText(const ItemData& item)
{
    // The setting selects the source: 2 shows only the embedded comment, 3 only the one in
    // item.comment, and other values prefer the embedded comment and use item.comment when that is
    // empty.
    const int field = MySingleton<MyThumbSettings>::instance().viewSettings.commentField;
    enum { embedded = 2, ofFolder = 3 };
    const QString comment = field == ofFolder ? QString() : item.embeddedComment();
    return comment.isEmpty() && field != embedded ? item.comment : comment;
}

QString colourLabelText(const ItemData& item)
{
    if (!item.hasColourLabel())
        return {};
    // The name is looked up on each call, so renaming a label in the settings also changes the
    // text of files that already carry it.
    return MySingleton<MyThumbSettings>::instance().colorLabels.value(item.colourLabel()).shownName();
}

QString pictureText(const ItemData& item, int column)
{
    // This check must precede the dereference of picture() below.
    if (!item.isPicture())
        return {};
    const PictureFacts& picture = *item.picture();
    switch (column) {
        case View::PrintSize:
            return printSizeText(picture);
        case View::Ratio:
            return ratioText(picture);
        case View::Width:
            return QString::number(picture.width);
        case View::Height:
            return QString::number(picture.height);
        // Serves the Dpi column, the only other one that columnText() sends here. A further column
        // added to that group needs its own case, or it would show the horizontal resolution.
        default:
            return QString::number(picture.xdpi);
    }
}

}  // namespace

QString columnTitle(int column)
{
    // The range check protects the array access, so any number may be passed.
    if (column < 0 || column >= View::ColumnCount)
        return {};
    // Translated on each call, so a title follows a change of the installed translators.
    return QCoreApplication::translate(titles[column].context, titles[column].title);
}

QString columnText(const ItemData& item, int column)
{
    switch (column) {
        case View::Name:
            return item.filename();
        case View::Size:
            return sizeText(item);
        case View::ModifiedDate:
            return dateText(item.fileDate());
        case View::CreatedDate:
            return dateText(item.fileDateCreated());
        case View::ExifDateTaken:
            return dateText(item.getEXIFDateTaken());
        case View::ExifDateModified:
            return dateText(item.getEXIFDateModified());
        case View::Properties:
            return propertiesText(item);
        case View::PrintSize:
        case View::Ratio:
        case View::Width:
        case View::Height:
        case View::Dpi:
            return pictureText(item, column);
        case View::Type:
            return item.getType();
        case View::Rating:
            // Asks hasRating() instead of testing the number, so that an unrated file stays blank
            // whatever rating() returns for it.
            return item.hasRating() ? QString::number(item.rating()) : QString();
        case View::ColourLabel:
            return colourLabelText(item);
        case View::Comment:
            return commentText(item);
        case View::Folder:
            return item.pathname();
        case View::Extension:
            return item.extension();
        case View::ExifMaker:
            return item.exifMaker();
        case View::ExifModel:
            return item.exifModel();
        // An ISO value of 0 counts as unknown.
        case View::ExifIso:
            return item.exifISO() ? QString::number(item.exifISO()) : QString();
        case View::ExifShutterSpeed:
            return item.exifShutterSpeed();
        case View::ExifExposureTime:
            return item.exifExposureTime();
        case View::ExifFocalLength:
            return item.exifFocalLength();
        case View::ExifAperture:
            return item.exifAperture();
        case View::ExifLatitude:
            return degreesText(item.exifLatitude());
        case View::ExifLongitude:
            return degreesText(item.exifLongitude());
        // Keywords and categories are lists, so they are joined here rather than read as a single
        // field below. Their entries in iptcDatasets are not used, but must stay to keep the
        // following ones at the right offset.
        case View::IptcKeywords:
            return item.iptcKeywords().join(',');
        case View::IptcCategories:
            return item.iptcCategories().join(',');
        default:
            // The dataset is found by the distance from the first IPTC column: Headline is two
            // after Caption, so it reads entry 2, dataset 105. The range check keeps the index
            // inside the table; a column with neither a case nor a place in this range, such as
            // the row number, gets an empty text.
            if (column >= View::IptcCaption && column <= View::IptcObjectName)
                return item.iptcField(iptcDatasets[column - View::IptcCaption]);
            return {};
    }
}
