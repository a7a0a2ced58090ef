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
        R"(^(file )?(created|made|generated|written|edited|processed|compressed|converted|optimi[sz]ed|encoded|)"
        R"(resized|exported|produced|saved|rendered) (with|by|using|on|in|for) (\S+\s*){1,8}$|)"
        R"(\b(jpeg|digital|software|imaging|systems|technologies|library|encoder|photoshop|inc\.) )"
        R"(.*(\bv?\d+[.,]\d|imaging)|)"
        R"(^(creator: |lavc\d|applemark|lead technologies|acd systems|u-?lead systems|intel\(r\) jpeg|xv \d|)"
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
        R"(^(true|false|yes|no|none|unknown|default|\w+:[\w:.-]{16,}|[\da-fA-F-]{16,}|(image|video|audio|application)/\S+|)"
        R"([\d:/T .-]+(am|pm|utc|gmt|z)?)$)",
        QRegularExpression::CaseInsensitiveOption);
    // Such as "oplus_32", "PIC00499.JPG", {"mirror":false} and "filter: 0; touch: (-1.0, -1.0);".
    static const QRegularExpression note(
        "^(oplus_\\d+|[A-Z]+\\d+\\.JPG|\\{\"\\w+\":.{0,200}\\}|filter: \\d+; .*)$");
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
        R"(^(exif:(?!UserComment)|exifEX:|aux:|tiff:(?!ImageDescription|Artist|Copyright)|)"
        R"(xmp:(?!Label|Nickname)|xmpMM:|xmpNote:|xmpTPg:|xmpG|xmpDM:(?!logComment|shot)|st[A-Z]\w+:|)"
        R"(crs:|crd:|crlcp:|crss:|photoshop:(ColorMode|ICC|Legacy|History|Text|Document|Sidecar|Embedded|DateC|Urg)|)"
        R"(dc:(format|date|type|identifier|language)|mwg-rs:(?!Name|Description)|MPRI:|MPReg:(?!PersonDisplayName)|)"
        R"(MicrosoftPhoto2?:(?!LastKeyword)|pdf:(?!Keywords)|pdfx:|illustrator:|apple-fi:|darktable:|hdrgm:|HDRGainMap:|)"
        R"(G[A-Z]\w+:|Container:|Item:|Device:|Camera:|drone|xml:|rdf:))");
    return matches(notes, name) || hold(text);
}
