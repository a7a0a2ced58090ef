// Writing pictures with the user's options. A file that is replaced stays whole until the new one is
// complete.
#pragma once

#include <memory>

#include "app/core/files/safewrite.h"
#include "app/core/settings/savesettings.h"

struct tvkPageFile;

namespace TVK {

// Whether the format's writer can store EXIF, IPTC-IIM, XMP or a colour profile.
bool holdsMetadata(int format, tvkMetadataType type);
bool holdsProfileOf(int format, const TVK_BITMAP& bitmap);  // false when it has none
// Further bits beside tvkPart: the captions were recoded, but do not tell their code page.
enum : uint32_t {
    likelyLetters = 0x10000,   // they read well
    guessedLetters = 0x20000,  // some may be wrong
};
// Converts the picture to what the format can hold: colours are reduced, and alpha is composited over white.
// If its profile is not written, it is converted to sRGB. What the output lacks is added to *lost.
short save(const QString& path, const TVK_BITMAP& bitmap, const TvkSaveParams& params);
short save(const QString& path, const TVK_BITMAP& bitmap, int format, const TVKSaveSettings& settings);
// Leaves the commit to the caller. A failure discards the output.
short save(SafeWrite& output, const TVK_BITMAP& bitmap, const TvkSaveParams& params,
           uint32_t* lost = nullptr);

// A multi-page file. Each page is converted as in save().
class PageFile {
public:
    ~PageFile() { close(); }
    PageFile(const PageFile&) = delete;
    PageFile& operator=(const PageFile&) = delete;

    short add(const TVK_BITMAP& bitmap, const TvkSaveParams& params, uint32_t* lost = nullptr);
    // Returns the first error of any page or of finishing the file; an error discards the output. The caller
    // commits.
    short close();

private:
    friend std::unique_ptr<PageFile> create(SafeWrite&, int, const TVK_SAVE_PARAMS&, short*);
    PageFile(SafeWrite& output, tvkPageFile* file) : m_output(output), m_file(file) {}

    SafeWrite& m_output;
    tvkPageFile* m_file;
    short m_result = 0;
    int m_pages = 0;
    _tvk_metadatentry* m_firstMetadata = nullptr;
};

// Null if the format has no multi-page files, or the file cannot be created: *failure then tells why.
std::unique_ptr<PageFile> create(SafeWrite& output, int pages, const TVK_SAVE_PARAMS& params,
                                 short* failure = nullptr);

}  // namespace TVK
