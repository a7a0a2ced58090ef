/*
 * Tells texts that cameras and programs left in a picture from those that a person wrote. A
 * MachineTexts object first collects the words of the camera's make and model, and hold() then
 * judges a text by its form, by known signatures and by those words. holdNamed() and
 * holdProperty() also go by the key or the XMP property under which the text is stored.
 * holdsDocument() uses the same judgement to find long structured texts that are not mere notes of
 * a program.
 */
#include "app/meta/machinetexts.h"

#include <QRegularExpression>
#include <algorithm>
#include <cstdlib>

#include "libtvk/core/exif/walk.h"
#include "libtvk/core/metadata/namedtexts.h"

namespace {

// The underscore is named as a gap because \W does not include it: "NIKON_D-90" gives "nikon", "d"
// and "90".
QStringList words(const QString& text)
{
    static const QRegularExpression gap("[\\W_]+", QRegularExpression::UseUnicodePropertiesOption);
    return text.toLower().split(gap, Qt::SkipEmptyParts);
}

bool matches(const QRegularExpression& pattern, const QString& text)
{
    return pattern.match(text).hasMatch();
}

// In small letters, with "#" for each number. A text counts only as a whole: the same words may be part of a
// caption, a diagram or a prompt.
const char* const signatures[] = {
    "acd systems digital imaging",
    "applemark",
    "creator: gd-jpeg v# (using ijg jpeg v#), default quality",
    "creator: gd-jpeg v# (using ijg jpeg v#), quality = #",
    "creator: gd-jpeg v# (using ijg jpeg v#)",
    "creator: xv version # rev: # quality = #, smoothing = #",
    "default description",
    "file written by adobe photoshop #",
    "file written by adobe photoshop¨ #",
    "file written by adobe photoshop® #",
    "gif smartsaver ver#",
    "handmade software, inc. image alchemy v#",
    "intel(r) jpeg library, version #",
    "intel(r) jpeg library, version [#]",
    "jpeg encoder copyright #, james r. weeks and bioelectromech.",
    "lavc#",
    "lead technologies inc. v#",
    "picture saved with settings embedded.",
    "processed by ebay with imagemagick, r#. ||b#",
    "processed by ebay with imagemagick, z#. ||b#",
    "scanned by camscanner",
    "scanned with camscanner",
    "screen capture",
    "screenshot",
    "u-lead systems, inc.",
    "ulead systems, inc.",
    "untitled",
    "<untitled>",
    "vt-compress (tm) xing technology corp.",
    "xv version # rev: # quality = #, smoothing = #",
};
// Behind "Created with" and the like.
const char* const programs[] = {"acdsee",
                                "adobe fireworks",
                                "adobe illustrator",
                                "adobe imageready",
                                "adobe photoshop",
                                "blender",
                                "canva",
                                "corel paint shop pro",
                                "ezgif.com",
                                "facetune",
                                "fotor",
                                "gifsicle",
                                "gimp",
                                "gnuplot",
                                "graphicsmagick",
                                "greenshot",
                                "http://ezgif.com/resize",
                                "https://ezgif.com/resize",
                                "imagemagick",
                                "inkscape",
                                "instagram",
                                "irfanview",
                                "jpegmini",
                                "krita",
                                "libreoffice",
                                "macromedia fireworks",
                                "matplotlib",
                                "microsoft office",
                                "microsoft paint",
                                "optipng",
                                "paint shop pro",
                                "paint.net",
                                "photoscape",
                                "picasa",
                                "pixlr",
                                "pngcrush",
                                "scribus",
                                "snagit",
                                "snapseed",
                                "the gimp",
                                "tinypng",
                                "vsco"};

// "Created with GIMP" and the like.
bool isSignature(const QString& whole)
{
    const int longest = 120;
    if (whole.size() > longest)
        return false;
    // Takes a whole version as one number, with a letter behind it: "1.7.4", "2019-05" and "7.0a"
    // each become "#". The text must already be in small letters.
    static const QRegularExpression number(R"(\d+([.,/:-]\d+)*[a-z]?\b)");
    static const QRegularExpression start(
        "^((created|made|written|edited|processed|saved|exported|rendered|generated|compressed|converted|"
        "optimi[sz]ed|encoded|resized) (with|using|by|on)|software:) ");
    QString text = whole.toLower().simplified().replace(number, "#");
    if (std::any_of(std::begin(signatures), std::end(signatures),
                    [&](const char* known) { return text == known; }))
        return true;
    // Comparing the sizes tells whether a start was removed, as the added space makes an unchanged
    // text longer. "created with gimp #" shrinks from 19 characters to the 7 of "gimp # ", while a
    // bare "gimp" grows to 5 and is no signature.
    const int size = text.size();
    text.remove(start).append(' ');
    return text.size() <= size &&
           std::any_of(std::begin(programs), std::end(programs), [&](const char* name) {
               // The space ends the name, so "created with canvas" does not pass for "canva". The
               // one appended above lets a name at the very end match as well.
               return text.startsWith(name + QString(' '));  // a version or an address may follow
           });
}

}  // namespace

bool holdsDocument(const _tvk_metadatentry* list)
{
    // Markup, plain or percent-encoded, JSON, "@start", or 200 characters in a row as in Base64.
    static const QRegularExpression start(R"(^(<|%3C|\{|\[|@start|[\w+/=]{200}))");
    const int shortest = 100;
    const std::vector<tvkNamedText> texts = tvkNamedTexts(list);
    const MachineTexts machine(list);
    return std::any_of(texts.begin(), texts.end(), [&](const tvkNamedText& named) {
        const QString text = QString::fromStdString(named.text).trimmed();
        // Both tests run on the trimmed text, so blanks neither add to its length nor hide its
        // start.
        return text.size() >= shortest && matches(start, text) &&
               !machine.holdNamed(QString::fromStdString(named.key), text);
    });
}

// The word "exif" counts as a camera name from the start, so "Exif JPEG picture" is held whatever
// the camera is.
MachineTexts::MachineTexts(const _tvk_metadatentry* list) : m_camera("exif")
{
    for (const int tag : {ExifMake, ExifModel}) {
        char* const text = EXIFSearch(list, tvkExifIfd0, tag);
        const QString name = QString::fromUtf8(text).trimmed();
        // A longer name is ignored, since each of its words would make hold() take more texts for
        // the camera's.
        if (name.size() <= longestCameraName)
            m_camera += words(name);
        // The text belongs to the caller. For a missing tag both the conversion and free() accept
        // a null pointer.
        free(text);
    }
}

bool MachineTexts::hold(const QString& whole) const
{
    // Turns line breaks and tabs into spaces, so that a control character found below is a sign of
    // binary data and not of a caption with several lines.
    const QString text = whole.simplified();
    // Words in another code page than the expected one may show any signs, such as "“ú–{" and "Wa³brzych".
    // The excepted ones stand beside numbers.
    static const QRegularExpression word(R"((?<![^\W_])(\p{L}{2,}|\p{Lo})(?![^\W_])|[^\x00-\x7F©®™°×–…])",
                                         QRegularExpression::UseUnicodePropertiesOption);
    // Numbers, dates, identifiers, types of files, addresses of standards.
    static const QRegularExpression value(
        R"(^(true|false|yes|no|none|unknown|default|\w+:[\w:.-]{16,}|[\da-fA-F-]{16,}|)"
        R"((image|video|audio|application)/\S+|)"
        R"([\d:/T .-]+(am|pm|utc|gmt|z)?)$)",
        QRegularExpression::CaseInsensitiveOption);
    // Such as "oplus_32", "PIC00499.JPG", {"mirror":false} and "filter: 0; touch: (-1.0, -1.0);". Short ones
    // name the mode in which a telephone took the picture.
    static const QRegularExpression note(
        "^((dav|mde|cof|ptr|sdr|fbt|edf|r?hdr(pl)?|(oz|fz)?nor)(WO|_soft|_vivid|_HDRB)?|oplus_\\d+|[A-Z]+\\d+"
        "\\.JPG|\\{\"(?!prompt)\\w+\":\\S{0,200}\\}|filter: \\d+; .*)$");
    // Only characters below the space count; letters of any script do not.
    const bool isBinary = std::any_of(text.begin(), text.end(), [](QChar c) { return c < ' '; });
    // An empty text has no word and is held. So is "DSC00012", because letters that touch digits
    // make no word. A single letter is enough only in scripts without capitals, such as Chinese,
    // or if it is outside ASCII.
    if (isBinary || !matches(word, text) || matches(value, text) || matches(note, text) || isSignature(text))
        return true;
    const QStringList generic = {"digital", "still", "camera", "dsc", "picture", "pictures", "image", "jpeg"};
    bool namesCamera = false;
    for (const QString& part : words(text)) {
        const bool isName = m_camera.contains(part);
        // The first word that is neither the camera's nor generic decides: the text is then held
        // only if it contains a path with "DCIM\".
        if (!isName && !generic.contains(part))
            return text.contains("DCIM\\");
        namesCamera |= isName;
    }
    // Generic words alone are not enough: "digital camera" is not held, but "Nikon digital camera"
    // is if the make is Nikon.
    return namesCamera;
}

// Unlike holdProperty() it does not call hold(), so a lone "true" or a camera's name under a key
// such as "Title" is not held.
bool MachineTexts::holdNamed(const QString& key, const QString& text) const
{
    // "date:create", "cycles.ViewLayer.samples", and the notes of programs that render, draw or convert.
    static const QRegularExpression notes(
        R"(^((date|exif|tiff|icc|png|jpeg|webp|pdf|ps|svg|dng|photoshop|aux|xmp|xmpMM|thumb:):|cycles\.|jpeg-)|)"
        R"(^(Software|Creation ?Time|TimeStamp|Signature|Page|File|Date|Time|Frame|Frame ?Range|)"
        R"(Camera|Lens|Scene|Marker|Strip|Sequencer ?Strip|Memory|Hostname|Render ?Time|(create|modify)-date)$)",
        QRegularExpression::CaseInsensitiveOption);
    // What one key holds may be written for programs, but is what somebody needs to make the picture again.
    const int longestNote = 500;
    // Under a key such as "Software" a text of 500 characters is held, but one of 600 with letters
    // in it is not. Texts without a single letter are held under any key.
    return (matches(notes, key) && text.size() <= longestNote) || isSignature(text) ||
           std::none_of(text.begin(), text.end(), [](QChar c) { return c.isLetter(); });
}

bool MachineTexts::holdProperty(const QString& name, const QString& text) const
{
    // Matches the start of the name, so "photoshop:DateC" covers "photoshop:DateCreated". The
    // names excepted by (?!...) are not thereby taken for a person's words: "exif:UserComment"
    // only goes on to hold(), which judges its text like that of "dc:title". A new exception
    // therefore needs its text to pass hold() as well.
    static const QRegularExpression notes(
        R"(^(exif:(?!UserComment)|exifEX:|aux:|tiff:(?!ImageDescription)|)"
        R"(xmp:(?!Label|Nickname)|xmpMM:|xmpNote:|xmpTPg:|xmpG|xmpDM:(?!logComment|shot)|st[A-Z]\w+:|)"
        R"(crs:|crd:|crlcp:|crss:|)"
        R"(photoshop:(ColorMode|ICC|Legacy|History|Text|Document|Sidecar|Embedded|DateC|Urg)|)"
        R"(dc:(format|date|type|identifier|language)|mwg-rs:(?!Name|Description)|)"
        R"(MPRI:|MPReg:(?!PersonDisplayName)|)"
        R"(MicrosoftPhoto2?:(?!LastKeyword)|pdf:(?!Keywords)|pdfx:|illustrator:|)"
        R"(apple-fi:|darktable:|hdrgm:|HDRGainMap:|)"
        R"(G[A-Z]\w+:|Container:|Item:|Device:|Camera:|drone|xml:|rdf:))");
    return matches(notes, name) || hold(text);
}
