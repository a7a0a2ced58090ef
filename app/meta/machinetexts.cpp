#include "app/meta/machinetexts.h"

#include <QRegularExpression>
#include <algorithm>
#include <cstdlib>

#include "libtvk/core/exif/walk.h"

namespace {

QStringList words(const QString& text)
{
    static const QRegularExpression gap("[\\W_]+", QRegularExpression::UseUnicodePropertiesOption);
    return text.toLower().split(gap, Qt::SkipEmptyParts);
}

bool matches(const QRegularExpression& pattern, const QString& text)
{
    return pattern.match(text).hasMatch();
}

// "Created with GIMP" and the like.
bool isSignature(const QString& text)
{
    static const QRegularExpression signature(
        R"(^(file )?(created|made|written|edited|processed|saved|exported|rendered) (with|using) |)"
        R"(^(generated|compressed|converted|optimi[sz]ed|encoded|resized) (with|using|by) |)"
        R"(^(resized|edited) on http|\b(jpeg|software|library|encoder)\b.*\b(version|v)[ .\[]*\d|)"
        R"(^(file written by |creator: |processed by ebay|lavc\d|applemark|lead technologies|)"
        R"(acd systems|u-?lead systems|intel\(r\) jpeg|xv (version )?\d|vt-compress|gif smartsaver|software: |)"
        R"(scanned (with|by) camscanner|picture saved with settings embedded|default description$|)"
        R"(handmade software|jpeg encoder copyright|screenshot$|screen capture$|untitled$|<untitled>$))",
        QRegularExpression::CaseInsensitiveOption);
    return matches(signature, text);
}

}  // namespace

MachineTexts::MachineTexts(const _tvk_metadatentry* list) : m_camera("exif")
{
    for (const int tag : {ExifMake, ExifModel}) {
        char* const text = EXIFSearch(list, tvkExifIfd0, tag);
        m_camera += words(QString::fromUtf8(text));
        free(text);
    }
}

bool MachineTexts::hold(const QString& whole) const
{
    const QString text = whole.simplified();
    // Numbers, dates, identifiers, types of files, addresses of standards.
    static const QRegularExpression word(R"((?<![^\W_])(\p{L}{2,}|\p{Lo})(?![^\W_]))",
                                         QRegularExpression::UseUnicodePropertiesOption);
    static const QRegularExpression value(
        R"(^(true|false|yes|no|none|unknown|default|\w+:[\w:.-]{16,}|[\da-fA-F-]{16,}|)"
        R"((image|video|audio|application)/\S+|)"
        R"([\d:/T .-]+(am|pm|utc|gmt|z)?)$)",
        QRegularExpression::CaseInsensitiveOption);
    // Such as "oplus_32", "PIC00499.JPG", {"mirror":false} and "filter: 0; touch: (-1.0, -1.0);". Short ones
    // name the mode in which a telephone took the picture.
    static const QRegularExpression note(
        "^((dav|mde|cof|ptr|sdr|fbt|edf|r?hdr(pl)?|(oz|fz)?nor)(WO|_soft|_vivid|_HDRB)?|oplus_\\d+|[A-Z]+\\d+"
        "\\.JPG|\\{\"\\w+\":.{0,200}\\}|filter: \\d+; .*)$");
    const bool isBinary = std::any_of(text.begin(), text.end(), [](QChar c) { return c < ' '; });
    if (isBinary || !matches(word, text) || matches(value, text) || matches(note, text) || isSignature(text))
        return true;
    const QStringList generic = {"digital", "still", "camera", "dsc", "picture", "pictures", "image", "jpeg"};
    bool namesCamera = false;
    for (const QString& part : words(text)) {
        const bool isName = m_camera.contains(part);
        if (!isName && !generic.contains(part))
            return text.contains("DCIM\\");
        namesCamera |= isName;
    }
    return namesCamera;
}

bool MachineTexts::holdNamed(const QString& key, const QString& text) const
{
    // "date:create", "cycles.ViewLayer.samples", and the notes of programs that render or draw.
    static const QRegularExpression notes(
        R"(:|^cycles\.|^(Software|Creation ?Time|TimeStamp|Signature|Page|File|Date|Time|Frame|Frame ?Range|)"
        R"(Camera|Lens|Scene|Marker|Strip|Sequencer ?Strip|Memory|Hostname|Render ?Time)$)",
        QRegularExpression::CaseInsensitiveOption);
    // What one key holds may be written for programs, but is what somebody needs to make the picture again.
    return matches(notes, key) || isSignature(text) ||
           std::none_of(text.begin(), text.end(), [](QChar c) { return c.isLetter(); });
}

bool MachineTexts::holdProperty(const QString& name, const QString& text) const
{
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
