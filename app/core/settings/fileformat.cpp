/*
 * Maps file extensions to kinds in one hash, where a later entry replaces an earlier one, so the
 * order of filling decides which kind wins. The constructor enters the extensions of the library's
 * readers and then the fixed ones, and load() lays the user's lists over both. Queries cut the
 * extension from a path and look it up, and kinds are bits, so that one query can ask for several
 * at once.
 */
#include "app/core/settings/fileformat.h"

#include <QStringList>

#include "app/core/settings/settingshelper.h"
#include "libtvk/api/formats.h"

namespace {

struct Extensions {
    const char* extensions;
    unsigned kind;
};

// These override the library's readers, and the user's lists override these.
const Extensions fixedKinds[] = {
    {"mng jng", KindMng},
    {"htm html xml", KindHtml},
    {"svg svgz", KindSvg},
    {"swf flv", KindFlash},
    {"lnk", KindShortcut},
    {"exe", KindProgram},
    {"sld", KindSlide},
    {"docx dotx docm dotm xlsx xltx xlsm xltm pptx potx pptm potm vsdx", KindOfficeXml},
    {"odt ott ods ots fods odp otp fodp odg otg fodg odi oti odc otc odf otf oth odm odb", KindOpenDocument},
    {"cdr cdt", KindCorelDraw},
    {"craft", KindCraft},
    {"kra", KindKrita},
};

// Each list has its key in the store, the extensions used when the key is absent, and the kind
// they get. An extension in two lists ends up with the kind of the later one.
const struct {
    const char* key;
    Extensions fallback;
} lists[] = {
    {"ps", {"pdf eps epsf ps ai", KindPostScript}},
    {"text", {"txt c c++ cpp cc h pas gcode js css php ini xmp", KindText}},
    {"avi", {"avi divx vfw asf mkv wmv vob", KindAvi}},
    {"qt", {"mov qt 3gp 3g2 3gp2", KindQuickTime}},
    {"mpeg", {"mpg m1s m1v mpa mpe mpm mpeg m2v mp4 mts m2ts m4a m4v", KindMpeg}},
    {"video", {"flv webm rm mkv aae mxf ts", KindVideo}},
    {"audio", {"wav mp3 mid rmi au snd aif aif wma asx mp2 mp+ mpc mpp ogg flac", KindAudio}},
    {"archive", {"zip gz tgz tar rar arj 7z cbr cbz", KindArchive}},
};

}  // namespace

FileFormat::FileFormat()
{
    for (int format = 0; format < tvkCount(); ++format) {
        TVK_FORMATINFO info;
        // A format is passed over if its information cannot be had or if the library cannot read
        // it.
        if (tvkFormatGetInfo(format, &info) || !info.Readable)
            continue;
        // The array is filled from the front, so the first empty string ends it.
        for (const char* const extension : info.Extensions) {
            if (!*extension)
                break;
            // extension() gives lower case, so the key has to be in lower case to be found.
            add(QString(extension).toLower(), KindPicture);
        }
    }
    for (const Extensions& fixed : fixedKinds)
        add(fixed.extensions, fixed.kind);
}

void FileFormat::load(QSettings& store)
{
    const SettingsHelper group(store, "Format");
    // This adds to the table without clearing it, so an extension that the user took off a list
    // keeps the kind it had before. With the default lists, "flv" changes from KindFlash to
    // KindVideo here.
    for (const auto& list : lists)
        add(group.value(list.key, list.fallback.extensions).toString(), list.fallback.kind);
}

void FileFormat::save(QSettings& store) const
{
    SettingsHelper group(store, "Format");
    // The lists are rebuilt from the table by exact kind, so an extension that moved to another
    // kind is written in the list of that kind.
    for (const auto& list : lists)
        group.writeString(QStringList(m_kinds.keys(list.fallback.kind)).join(' '), list.key);
}

void FileFormat::add(const QString& extensions, unsigned kind)
{
    // An empty extension would give this kind to every name without a dot.
    for (const QString& extension : extensions.split(' ', Qt::SkipEmptyParts))
        m_kinds[extension] = kind;
}

QString FileFormat::extension(const QString& path) const
{
    // Only the last dot counts: "a.tar.GZ" gives "gz".
    const int dot = path.lastIndexOf('.');
    return dot < 0 ? QString() : path.mid(dot + 1).toLower();
}

unsigned FileFormat::format(const QString& path) const
{
    return m_kinds.value(extension(path));
}

bool FileFormat::isFormat(const QString& path, unsigned kinds) const
{
    // KindMovies is 0x1E0, so "a.mov" matches it (0x80 & 0x1E0 is 0x80), while "a.webm" with
    // KindVideo (0x200) gives 0 and does not.
    return format(path) & kinds;
}

QString FileFormat::extensionList(unsigned kinds) const
{
    QString list;
    for (auto entry = m_kinds.begin(); entry != m_kinds.end(); ++entry) {
        if (entry.value() & kinds)
            list += entry.key() + ' ';
    }
    return list;
}
