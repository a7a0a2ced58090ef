/*
 * Holds the table of template tokens and the functions that work out their values. A value
 * function takes the context, the argument from its table row and the format from the template,
 * and asks the context for the data it needs. allTokens() builds the table once. The menu walks it
 * in order, while the parser finds names through findTemplateToken() and keeps pointers to the
 * rows, so the table must not change afterwards.
 */
#include "app/meta/template/templatetokens.h"

#include <QCoreApplication>
#include <QHash>
#include <QLocale>
#include <cmath>

#include "app/meta/iptc/iptcfields.h"
#include "app/meta/locationcode.h"
#include "app/meta/options.h"
#include "app/meta/path.h"
#include "app/meta/template/templatecontext.h"

namespace {

typedef TemplateContext Context;
typedef const QString& Format;

QString numberOrNothing(int value)
{
    return value ? QString::number(value) : QString();
}

QString outputName(Context& c, int, Format)
{
    return PathParts(c.data.outputName).base;
}

QString outputFile(Context& c, int, Format)
{
    QString name;
    splitPath(c.data.outputName, nullptr, &name);
    return name;
}

QString baseName(Context& c, int, Format)
{
    return c.base;
}

QString fileName(Context& c, int, Format)
{
    return c.name;
}

// The last digits in the name.
QString fileNumber(Context& c, int, Format)
{
    // Skips back over non-digits, then over the digits: "IMG_0123b" gives "0123", with its leading
    // zero. Without a digit both ends reach 0 and the result is empty.
    int end = c.base.size();
    while (end > 0 && !c.base[end - 1].isDigit())
        --end;
    int start = end;
    while (start > 0 && c.base[start - 1].isDigit())
        --start;
    return c.base.mid(start, end - start);
}

QString extension(Context& c, int, Format)
{
    return c.extension;
}

// The folder ends with a slash, which is cut off: "/photos/trip/" becomes "/photos/trip". The root
// "/" is kept, or nothing would be left.
QString directory(Context& c, int, Format)
{
    return c.folder.size() > 1 ? c.folder.chopped(1) : c.folder;
}

// The final slash makes the last section empty, so the name is the section before it:
// "/photos/trip/" gives "trip", and "/" gives an empty string.
QString folderName(Context& c, int, Format)
{
    return c.folder.section('/', -2, -2);
}

// An invalid QDateTime has an invalid date, for which dateText() returns an empty string.
QString dateAndTime(const Context& c, const QDateTime& date, Format format)
{
    return c.dateText(date.date(), date.time(), format);
}

QString accessedDate(Context& c, int, Format format)
{
    return dateAndTime(c, c.file().accessed, format);
}

QString creationDate(Context& c, int, Format format)
{
    return dateAndTime(c, c.file().created, format);
}

QString modifiedDate(Context& c, int, Format format)
{
    return dateAndTime(c, c.file().modified, format);
}

QString currentDate(Context& c, int, Format format)
{
    return dateAndTime(c, QDateTime::currentDateTime(), format);
}

QString size(Context& c, int, Format)
{
    return fileSizeText(c.file().size);
}

QString sizeInBytes(Context& c, int, Format)
{
    return QString::number(c.file().size);
}

// Rounds to the nearest kilobyte by adding half of one: 1535 bytes give 1 and 1536 give 2, while a
// file under 512 bytes shows 0.
QString sizeInKilobytes(Context& c, int, Format)
{
    return QString::number((c.file().size + 512) / 1024);
}

QString annotation(Context& c, int, Format)
{
    return c.annotation();
}

// Falls back to the bitmap if the file information has no value.
template <typename OfFile, typename OfBitmap>
QString pictureFact(Context& c, OfFile ofFile, OfBitmap ofBitmap)
{
    // Zero stands for no value in both sources. With Width 0 in the file information and 800 in
    // the bitmap the result is "800"; without a bitmap the 0 goes on and numberOrNothing() makes
    // it empty.
    const int value = c.info() ? c.info()->*ofFile : 0;
    return numberOrNothing(value || !c.data.bitmap ? value : c.data.bitmap->*ofBitmap);
}

QString width(Context& c, int, Format)
{
    return pictureFact(c, &TVK_FILEINFO::Width, &TVK_BITMAP::Width);
}

QString height(Context& c, int, Format)
{
    return pictureFact(c, &TVK_FILEINFO::Height, &TVK_BITMAP::Height);
}

QString resolution(Context& c, int, Format)
{
    return pictureFact(c, &TVK_FILEINFO::Xdpi, &TVK_BITMAP::Xdpi);
}

QString format(Context& c, int, Format)
{
    const TVK_FILEINFO* const info = c.storedInfo();
    return info ? QString::fromUtf8(info->Description) : QString();
}

QString comment(Context& c, int, Format)
{
    return c.comment();
}

QString savedWidth(Context& c, int, Format)
{
    return numberOrNothing(c.data.destination ? c.data.destination->Width : 0);
}

QString savedHeight(Context& c, int, Format)
{
    return numberOrNothing(c.data.destination ? c.data.destination->Height : 0);
}

// Indexes into the dates in exifDate() and bit numbers in the result of EXIFGetDate(), so the
// order matters.
enum { taken, digitized, modified };

QString exifDate(Context& c, int which, Format format)
{
    tm dates[3] = {};
    // The shift binds tighter than the &: modified is 2 and tests the bit of value 4. A date whose
    // bit is clear gives no text.
    if (!(EXIFGetDate(c.metadata(), &dates[taken], &dates[digitized], &dates[modified]) & 1 << which))
        return {};
    const tm& date = dates[which];
    // A tm counts years from 1900 and months from 0: tm_year 124 and tm_mon 2 mean March 2024.
    return c.dateText(QDate(date.tm_year + 1900, date.tm_mon + 1, date.tm_mday),
                      QTime(date.tm_hour, date.tm_min, date.tm_sec), format);
}

QString exifText(Context& c, int tag, Format)
{
    return c.exifText(tag);
}

QString sensitivity(Context& c, int, Format)
{
    unsigned iso = 0;
    return EXIFGetISO(c.metadata(), &iso) ? QString::number(iso) : QString();
}

// In EXIF, bit 0 of this value tells whether the flash fired: 25 is odd and gives "Flash", 16
// gives "No flash". A missing tag returns early, or it would read as "No flash".
QString flash(Context& c, int tag, Format)
{
    const QString mode = c.exifText(tag);
    if (mode.isEmpty())
        return {};
    return mode.toInt() & 1 ? QCoreApplication::translate("Info", "Flash")
                            : QCoreApplication::translate("Info", "No flash");
}

enum { latitude, longitude };

// The array has no initial values, so it is read only after EXIFGetGPS() reports success.
QString degrees(Context& c, int which, Format)
{
    double position[2];
    return EXIFGetGPS(c.metadata(), &position[0], &position[1]) ? QString::number(position[which], 'f', 6)
                                                                : QString();
}

QString degreesMinutesSeconds(Context& c, int which, Format)
{
    double position[2];
    if (!EXIFGetGPS(c.metadata(), &position[0], &position[1]))
        return {};
    const double value = position[which];
    // Rounds once, before splitting, so that 59.96 seconds carry into the next minute and do not
    // print as 60.0. A degree has 36000 tenths and a minute 600: -33.8568 gives 1218845, which is
    // 33 degrees, 2031 % 60 = 51 minutes and 245 tenths, or 24.5 seconds.
    const qint64 tenths = std::llround(std::fabs(value) * 36000);  // of an arc second
    // The second letter is for negative values; zero counts as north or east.
    const char* const sides = which == latitude ? "NS" : "EW";
    return QString::fromUtf8("%1° %2' %3\" %4")
        .arg(tenths / 36000)
        .arg(tenths / 600 % 60)
        .arg(double(tenths % 600) / 10, 0, 'f', 1)
        .arg(QLatin1Char(sides[value < 0]));
}

// EXIF stores the height without a sign and marks heights below sea level with a 1 in the
// reference tag. Both tags need the GPS group named, as the default groups of exifText() leave it
// out. An empty height gets no minus.
QString altitude(Context& c, int tag, Format)
{
    const int reference = 5;
    const bool isBelowSea = c.exifText(reference, tvkExifGps) == "1";
    const QString metres = c.exifText(tag, tvkExifGps);
    return isBelowSea && !metres.isEmpty() ? '-' + metres : metres;
}

QString locationCode(Context& c, int, Format)
{
    double north, east;
    if (!EXIFGetGPS(c.metadata(), &north, &east))
        return {};
    char code[locationCodeSize];
    LocationCodeEncodeDefault({north, east}, code);
    return code;
}

QString iptcText(Context& c, int dataset, Format)
{
    return c.iptcText(dataset);
}

QString iptcDate(Context& c, int dataset, Format format)
{
    // "20240131" is shown in the date style or the given format, without a time. Text that is no
    // such date, say "2024", is passed through as it stands, but with a format the result is
    // empty.
    const QString text = c.iptcText(dataset);
    const QDate date = QDate::fromString(text, "yyyyMMdd");
    if (date.isValid())
        return c.dateText(date, QTime(), format);
    return format.isEmpty() ? text : QString();
}

// The parser puts what follows "XMP:" into the format: "{XMP:dc.title}" arrives here as
// "dc.title".
QString xmpText(Context& c, int, Format property)
{
    return QString::fromStdString(c.xmp().getTag(property.toStdString()));
}

QString fileIndex(Context& c, int, Format)
{
    // The index counts from 0 and is shown from 1: index 0 of 12 files gives "1/12". A negative
    // index gives no text.
    if (c.data.fileIndex < 0)
        return {};
    return QString::number(c.data.fileIndex + 1) + '/' + QString::number(c.data.fileCount);
}

// Rounded to a whole number: 66.7 gives "67". Zero or less gives no text.
QString zoom(Context& c, int, Format)
{
    return c.data.zoom > 0 ? QString::number(c.data.zoom, 'f', 0) : QString();
}

QString tagStatus(Context& c, int, Format)
{
    return c.data.flags & templateIsTagged ? QCoreApplication::translate("Info", "Tagged") : QString();
}

// File lists supply their items' rating and label; otherwise they come from the picture's XMP.
int rating(Context& c)
{
    // The low byte is the rating and the next one the label: 0x0304 means rating 4 and label 3. A
    // zero rating counts as not given, and only then is the XMP read. Values above 5 are cut to 5.
    const int given = c.data.ratingAndLabel & 0xff;
    return qMin(given ? given : c.xmp().getRating(), 5);
}

int colourLabel(Context& c)
{
    const int given = c.data.ratingAndLabel >> 8 & 0xff;
    // Without the colourLabel function a label name cannot be turned into a number, so the XMP is
    // left unread and 0 is returned.
    if (given || !metaOptions.colourLabel)
        return given;
    return metaOptions.colourLabel(QString::fromStdString(c.xmp().getTag("xmp.Label")));
}

QString ratingNumber(Context& c, int, Format)
{
    return QString::number(rating(c));
}

// A rating without a name is shown as its number.
QString ratingName(Context& c, int, Format)
{
    return metaOptions.ratingNames.value(rating(c), ratingNumber(c, 0, {}));
}

QString colourLabelNumber(Context& c, int, Format)
{
    return QString::number(colourLabel(c));
}

QString colourLabelName(Context& c, int, Format)
{
    return metaOptions.colourLabelNames.value(colourLabel(c), colourLabelNumber(c, 0, {}));
}

// Always empty: there is no catalogue to supply categories.
QString categories(Context&, int, Format)
{
    return {};
}

// Rows stand in menu order within their group. Their texts stay untranslated here and are
// translated when the menu is filled, so one table serves throughout.
std::vector<TemplateToken> allTokens()
{
    std::vector<TemplateToken> tokens;
    const auto add = [&](TokenGroup group, std::initializer_list<TemplateToken> added) {
        for (const TemplateToken& token : added) {
            tokens.push_back(token);
            tokens.back().group = group;
        }
    };
    // The null name keeps separators out of the lookup; the empty text, unlike a null one, lets
    // them through into the menu.
    const TemplateToken separator = {0, nullptr, "", nullptr};
    // The counter has no value function, as the parser gives its pieces no token pointer.
    add(TokenGroup::Top, {
                             {tokenCounter, "#", QT_TRANSLATE_NOOP("Info", "#: Numeric enumerator"), nullptr},
                             {tokenOutputName, "Output Filename",
                              QT_TRANSLATE_NOOP("Info", "Output filename without extension"), outputName},
                             {tokenOutputFile, "Output Filename With Ext",
                              QT_TRANSLATE_NOOP("Info", "Output filename"), outputFile},
                         });
    add(TokenGroup::File,
        {
            {2, "Filename", QT_TRANSLATE_NOOP("Info", "Filename without extension"), baseName},
            {3, "Filename With Ext", QT_TRANSLATE_NOOP("Info", "Filename"), fileName},
            {4, "Filename Number", QT_TRANSLATE_NOOP("Info", "Filename number"), fileNumber},
            {0, "Extension", QT_TRANSLATE_NOOP("Info", "Extension"), extension},
            {5, "Directory", QT_TRANSLATE_NOOP("Info", "Folder"), directory, 0, TokenKind::Folder},
            {6, "Folder name", QT_TRANSLATE_NOOP("Info", "Folder name"), folderName},
            separator,
            {7, "Accessed Date", QT_TRANSLATE_NOOP("Info", "Accessed date"), accessedDate, 0,
             TokenKind::Date},
            {8, "Creation Date", QT_TRANSLATE_NOOP("Info", "Creation date"), creationDate, 0,
             TokenKind::Date},
            {9, "Modified Date", QT_TRANSLATE_NOOP("Info", "Modified date"), modifiedDate, 0,
             TokenKind::Date},
            separator,
            {12, "Size", QT_TRANSLATE_NOOP("Info", "Size (Auto)"), size},
            {10, "Size B", QT_TRANSLATE_NOOP("Info", "Size (Bytes)"), sizeInBytes},
            {11, "Size KB", QT_TRANSLATE_NOOP("Info", "Size (KB)"), sizeInKilobytes},
            separator,
            {13, "Annotation", QT_TRANSLATE_NOOP("Info", "Annotation"), annotation},
        });
    add(TokenGroup::Image, {
                               {0, "Width", QT_TRANSLATE_NOOP("Info", "Width"), width},
                               {0, "Height", QT_TRANSLATE_NOOP("Info", "Height"), height},
                               {0, "DPI", QT_TRANSLATE_NOOP("Info", "DPI"), resolution},
                               {0, "Format", QT_TRANSLATE_NOOP("Info", "Format"), format},
                               {0, "Comment", QT_TRANSLATE_NOOP("Info", "Comment"), comment},
                           });
    add(TokenGroup::SavedImage, {
                                    {0, "DstWidth", QT_TRANSLATE_NOOP("Info", "Width"), savedWidth},
                                    {0, "DstHeight", QT_TRANSLATE_NOOP("Info", "Height"), savedHeight},
                                });
    add(TokenGroup::Exif,
        {
            {0, "EXIF:Date taken", QT_TRANSLATE_NOOP("Info", "Date taken"), exifDate, taken, TokenKind::Date},
            {0, "EXIF:Date modified", QT_TRANSLATE_NOOP("Info", "Date modified"), exifDate, modified,
             TokenKind::Date},
            {0, "EXIF:Make", QT_TRANSLATE_NOOP("Info", "Make"), exifText, 271},
            {0, "EXIF:Model", QT_TRANSLATE_NOOP("Info", "Model"), exifText, 272},
            {0, "EXIF:Lens", QT_TRANSLATE_NOOP("Info", "Lens"), exifText, 42036},
            {0, "EXIF:Software", QT_TRANSLATE_NOOP("Info", "Software"), exifText, 305},
            {0, "EXIF:Artist", QT_TRANSLATE_NOOP("Info", "Artist"), exifText, 315},
            {0, "EXIF:Copyright", QT_TRANSLATE_NOOP("Info", "Copyright"), exifText, 33432},
            separator,
            {0, "EXIF:Exposure Time", QT_TRANSLATE_NOOP("Info", "Exposure time"), exifText, 33434},
            {0, "EXIF:F-Number", QT_TRANSLATE_NOOP("Info", "F-number"), exifText, 33437},
            {0, "EXIF:Focal Length", QT_TRANSLATE_NOOP("Info", "Focal length"), exifText, 37386},
            {0, "EXIF:ISO Value", QT_TRANSLATE_NOOP("Info", "ISO value"), sensitivity},
            {0, "EXIF:Exposure Bias", QT_TRANSLATE_NOOP("Info", "Exposure bias"), exifText, 37380},
            {0, "EXIF:Flash", QT_TRANSLATE_NOOP("Info", "Flash"), flash, 37385},
            {0, "EXIF:Orientation", QT_TRANSLATE_NOOP("Info", "Orientation"), exifText, 274},
            separator,
            {0, "EXIF:Latitude", QT_TRANSLATE_NOOP("Info", "Latitude"), degreesMinutesSeconds, latitude},
            {0, "EXIF:Longitude", QT_TRANSLATE_NOOP("Info", "Longitude"), degreesMinutesSeconds, longitude},
            {0, "EXIF:Latitude(f)", QT_TRANSLATE_NOOP("Info", "Latitude (decimal)"), degrees, latitude},
            {0, "EXIF:Longitude(f)", QT_TRANSLATE_NOOP("Info", "Longitude (decimal)"), degrees, longitude},
            {0, "EXIF:Altitude", QT_TRANSLATE_NOOP("Info", "Altitude"), altitude, 6},
            {0, "EXIF:Location Code", QT_TRANSLATE_NOOP("Info", "Location code"), locationCode},
        });
    // The parser sends each name that starts with "XMP:" to the last row, which must therefore
    // exist; its null text keeps it out of the menu. The rows above it give the menu its
    // ready-made properties.
    add(TokenGroup::Xmp,
        {
            {0, "XMP:dc.title", QT_TRANSLATE_NOOP("Info", "Title"), xmpText, 0, TokenKind::Property},
            {0, "XMP:dc.description", QT_TRANSLATE_NOOP("Info", "Description"), xmpText, 0,
             TokenKind::Property},
            {0, "XMP:xmp.Rating", QT_TRANSLATE_NOOP("Info", "Rating"), xmpText, 0, TokenKind::Property},
            {0, "XMP:xmp.Label", QT_TRANSLATE_NOOP("Info", "Label"), xmpText, 0, TokenKind::Property},
            {0, "XMP:", nullptr, xmpText, 0, TokenKind::Property},
        });
    add(TokenGroup::Extra,
        {
            {tokenFileIndex, "File Index", QT_TRANSLATE_NOOP("Info", "File index"), fileIndex},
            {tokenZoom, "Zoom", QT_TRANSLATE_NOOP("Info", "Zoom"), zoom},
            separator,
            {tokenTagStatus, "Tag status", QT_TRANSLATE_NOOP("Info", "Tag status"), tagStatus},
            {tokenRating, "Rating", QT_TRANSLATE_NOOP("Info", "Rating"), ratingName},
            {tokenRatingNumber, "Rating (number)", QT_TRANSLATE_NOOP("Info", "Rating (number)"),
             ratingNumber},
            {tokenColourLabel, "Color label", QT_TRANSLATE_NOOP("Info", "Color label"), colourLabelName},
            {tokenColourLabelNumber, "Color label (number)",
             QT_TRANSLATE_NOOP("Info", "Color label (number)"), colourLabelNumber},
            {tokenCategories, "Categories", QT_TRANSLATE_NOOP("Info", "Categories"), categories},
            separator,
            {tokenCurrentDate, "Current Date", QT_TRANSLATE_NOOP("Info", "Current date"), currentDate, 0,
             TokenKind::Date},
        });
    // IPTC rows come last in the table but not in the menu, which picks rows by group. Fields
    // without a token name are left out.
    for (const IptcField& field : iptcFields()) {
        if (!field.token)
            continue;
        // The Date kind is what lets the parser accept a format for these.
        if (field.form == XmpForm::Date)
            add(TokenGroup::Iptc, {{0, field.token, field.label, iptcDate, field.dataset, TokenKind::Date}});
        else
            add(TokenGroup::Iptc, {{0, field.token, field.label, iptcText, field.dataset}});
    }
    return tokens;
}

}  // namespace

// Rating and colour label sit in the Extra group but may come from the picture's XMP, so they are
// tested by ID first; the range relies on IDs 19 to 22 being consecutive. For other tokens the
// group decides.
bool TemplateToken::needsPicture() const
{
    if (id >= tokenRating && id <= tokenColourLabelNumber)
        return true;
    return group != TokenGroup::Top && group != TokenGroup::File && group != TokenGroup::Extra;
}

// Built on the first call and constant from then on, so pointers to its elements stay valid.
const std::vector<TemplateToken>& templateTokens()
{
    static const std::vector<TemplateToken> tokens = allTokens();
    return tokens;
}

const TemplateToken* findTemplateToken(const QString& name)
{
    static const QHash<QString, const TemplateToken*> byName = [] {
        QHash<QString, const TemplateToken*> tokens;
        // Separators have no name, and the counter is left out so that "{#}" is not a token. Of
        // two names equal in lower case the later would win.
        for (const TemplateToken& token : templateTokens())
            if (token.name && token.id != tokenCounter)
                tokens.insert(QString(token.name).toLower(), &token);
        return tokens;
    }();
    return byName.value(name.toLower());
}
