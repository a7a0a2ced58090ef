// Metadata in the containers that name each block's kind.
#include <gtest/gtest.h>

#include <cstring>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "tests/formats/cases.h"
#include "tests/support/memoryfile.h"

namespace {

// Copies the block's bytes. A missing block gives the word none, so that the tests can compare its
// absence like content.
std::string blockOf(const TVK_BITMAP& bitmap, int type)
{
    const _tvk_metadatentry* const entry = tvkMetadataGetConst(bitmap.Metadata, type);
    return entry ? std::string(reinterpret_cast<const char*>(entry->Data), size_t(entry->Size)) : "none";
}

TEST(ContainerBlocks, TravelWithThePicture)
{
    // The Exif block has one entry, tag 0x0112 for the orientation, with the value 6, a quarter
    // turn. The profile is mere filler, since only its bytes are compared.
    const std::string exif = bytes("Exif\0\0MM\0*\0\0\0\10\0\1\1\22\0\3\0\0\0\1\0\6\0\0\0\0\0\0"),
                      xmp = "<x:xmpmeta xmlns:x='adobe:ns:meta/'>said of it</x:xmpmeta>", profile(300, 'p');
    for (const char* const format : {"webp", "heic", "avif"}) {
        SCOPED_TRACE(format);
        if (!tvkFormatIsSupported(format))
            continue;
        for (const bool kept : {true, false}) {
            Picture picture, found;
            paint(&picture, tvkTypeRgba, 46, 34);
            addBlock(&picture, tvkMetaExif, exif);
            addBlock(&picture, tvkMetaXmp, xmp);
            addBlock(&picture, tvkMetaIcc, profile);
            TVK_SAVE_PARAMS params;
            tvkDefaultSaveParams(&params);
            params.Format = int16_t(tvkFormatGetIndex(format));
            params.AvifSpeed = 8;
            params.KeepExif = params.KeepXmp = kept;
            // Exif and XMP have fields of their own, while the ICC profile goes by a flag. The
            // assignment also drops any default flags.
            params.Flags = kept ? uint32_t(tvkSaveKeepIcc) : 0;
            const MemoryFile file;
            ASSERT_EQ(tvkSave(file.path().c_str(), &picture, &params), tvkOk);

            TVK_LOAD_PARAMS loading;
            tvkDefaultLoadParams(&loading);
            loading.Flags = tvkLoadMetadata;
            // What was saved as avif is loaded under the index of heic.
            loading.Format = int16_t(tvkFormatGetIndex(strcmp(format, "avif") ? format : "heic"));
            ASSERT_EQ(tvkLoad(file.path().c_str(), &found, &loading, nullptr), tvkOk);
            // The orientation says to turn it, which HEIF readers do themselves.
            if (kept) {
                // A quarter turn of 46 by 34 gives a width of 34. The pixels from webp are not
                // turned, so 46 remains.
                EXPECT_EQ(found.Width, strcmp(format, "webp") ? 34 : 46);
            }
            // The block comes back unchanged, its orientation 6 included, even where the pixels
            // are already turned.
            EXPECT_EQ(blockOf(found, tvkMetaExif), kept ? exif : "none");
            EXPECT_EQ(blockOf(found, tvkMetaXmp), kept ? xmp : "none");
            EXPECT_EQ(blockOf(found, tvkMetaIcc), kept ? profile : "none");
        }
    }
}

// Clipping paths have a name.
TEST(ContainerBlocks, ImageResourcesTravelWithThePicture)
{
    // The sizes must fit the contents: 0x16 is 22, 5 bytes of IPTC header and 17 of title. A zero
    // that no length counts evens out the name Path 1 with its length byte, and the content url.
    const std::string resources = bytes(
        "Photoshop 3.0\0"
        "8BIM\4\4\0\0\0\0\0\x16\x1C\2\5\0\x11"
        "Titles of its own"
        "8BIM\7\xD0\6Path 1\0\0\0\0\4Path"
        "8BIM\4\x0B\0\0\0\0\0\3url\0");
    for (const char* const format : {"jpeg", "tiff", "psd"}) {
        Picture picture, found;
        paint(&picture, tvkTypeRgb, 9, 5);
        addBlock(&picture, tvkMetaIptc, resources);
        TVK_SAVE_PARAMS params;
        tvkDefaultSaveParams(&params);
        params.Format = int16_t(tvkFormatGetIndex(format));
        params.KeepIptc = true;
        const MemoryFile file;
        ASSERT_EQ(tvkSave(file.path().c_str(), &picture, &params), tvkOk);
        TVK_LOAD_PARAMS loading;
        tvkDefaultLoadParams(&loading);
        loading.Flags = tvkLoadMetadata;
        ASSERT_EQ(tvkLoad(file.path().c_str(), &found, &loading, nullptr), tvkOk);
        // Compares the whole block, so a format that kept the title but lost the path or the url
        // would fail.
        EXPECT_EQ(blockOf(found, tvkMetaIptc), resources) << format;
    }
}

}  // namespace
