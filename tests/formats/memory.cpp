// Wherever memory runs out, loading and saving end with an answer: no exception leaves the library or crosses
// a codec written in C, and nothing stays behind.
#include <gtest/gtest.h>

#include <cstring>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "tests/formats/cases.h"
#include "tests/support/memoryfile.h"
#include "tests/support/parts.h"
#include "tests/support/starvation.h"

namespace {

TEST_IN_PARTS(Formats, AnswerWithoutMemory)
{
    for (const WriterCase& row : shareOf(writerCases())) {
        if (!strcmp(row.format, "heic"))  // libheif itself fails
            continue;
        SCOPED_TRACE(std::string(row.format) + ", type " + std::to_string(row.type));
        const MemoryFile file(saved(row));
        const std::string path = file.path();
        TVK_LOAD_PARAMS loading;
        tvkDefaultLoadParams(&loading);
        loading.Format = int16_t(tvkFormatGetIndex(row.format));
        loading.Flags = tvkLoadComments | tvkLoadTexts | tvkLoadMetadata;
        char profile[] = "*srgb";
        loading.IccFlags = tvkIccCmykToRgb | tvkIccToProfile;
        loading.IccProfile = profile;
        if (!row.isDrawn)
            starve([&] {
                Picture picture;
                return tvkLoad(path.c_str(), &picture, &loading, nullptr);
            });

        Picture picture;
        paint(&picture, row.type, row.width, row.height, row.colours);
        TVK_SAVE_PARAMS saving;
        tvkDefaultSaveParams(&saving);
        if (row.options)
            row.options(saving);
        saving.Format = loading.Format;
        starve([&] { return tvkSave(path.c_str(), &picture, &saving); });
    }
}

}  // namespace
