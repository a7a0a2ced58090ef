// Writing pictures with the user's options. A file that is replaced stays whole until the new one is
// complete.
#pragma once

#include <memory>

#include "app/core/files/safewrite.h"
#include "app/core/settings/savesettings.h"

struct tvkPageFile;

namespace TVK {

// Whether the format's writer has a place for EXIF, IPTC-IIM, XMP or a colour profile.
bool holdsMetadata(int format, tvkMetadataType type);
bool holdsProfileOf(int format, const TVK_BITMAP& bitmap);  // false when it has none
// The format has only greys, or fewer than 256 colours, and saving will reduce the picture to them.
bool hasTooManyColours(const TVK_BITMAP& bitmap, int format);
// A block that is to be kept is too large for the format, and saving will leave it out.
bool hasTooMuchMetadata(const TVK_BITMAP& bitmap, const TvkSaveParams& params);

// The picture is fitted to what the format's writer takes: colours are reduced, alpha is composed over white.
// When its profile is not written, it is converted to sRGB.
short save(const QString& path, const TVK_BITMAP& bitmap, const TvkSaveParams& params);
short save(const QString& path, const TVK_BITMAP& bitmap, int format, const TVKSaveSettings& settings);
// Leaves the commit to the caller. A failure discards the output.
short save(SafeWrite& output, const TVK_BITMAP& bitmap, const TvkSaveParams& params);

// A file of several pictures. Each is fitted as in save.
class PageFile {
public:
    ~PageFile() { close(); }
    PageFile(const PageFile&) = delete;
    PageFile& operator=(const PageFile&) = delete;

    short add(const TVK_BITMAP& bitmap, const TvkSaveParams& params);
    // The first failure of all pages and of the end of the file, which discards the output. The commit is the
    // caller's.
    short close();

private:
    friend std::unique_ptr<PageFile> create(SafeWrite&, int, const TVK_SAVE_PARAMS&);
    PageFile(SafeWrite& output, tvkPageFile* file) : m_output(output), m_file(file) {}

    SafeWrite& m_output;
    tvkPageFile* m_file;
    short m_result = 0;
    int m_pages = 0;
    _tvk_metadatentry* m_firstMetadata = nullptr;
};

// Null when the format has no files of several pictures, or the file cannot be created.
std::unique_ptr<PageFile> create(SafeWrite& output, int pages, const TVK_SAVE_PARAMS& params);

}  // namespace TVK
