// Every file of the tables, cut short and with changed bytes: reading it ends, with a documented answer, and
// leaves nothing behind. The sanitizers watch.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <random>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "libtvk/core/bitmap/memory.h"
#include "tests/formats/cases.h"
#include "tests/support/memoryfile.h"

// Outside codecs ask for as much as a damaged header claims, and go on when they get nothing.
extern "C" const char* __asan_default_options()
{
    return "allocator_may_return_null=1";
}

namespace {

// For each file and kind of damage.
const size_t mostTrials = 400, mostDrawings = 4;

void expectDocumented(short result)
{
    static const int documented[] = {tvkOk,       tvkNoMemory, tvkNotRecognised, tvkReadError,
                                     tvkDeclined, tvkCorrupt,  tvkCodecFailed};
    EXPECT_TRUE(std::count(std::begin(documented), std::end(documented), result)) << "answer " << result;
}

void readDamaged(const MemoryFile& file, int format, uint32_t flags)
{
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Format = int16_t(format);
    params.Flags = flags;
    params.UseEmbeddedThumbnail = 1;
    params.WantedWidth = params.WantedHeight = flags & tvkLoadReduced ? 8 : -1;
    Picture picture;
    TVK_FILEINFO info;
    const short result = tvkLoad(file.path().c_str(), &picture, &params, &info);
    expectDocumented(result);
    EXPECT_EQ(result == tvkOk, picture.Data != nullptr);
    params.ImageWanted = info.NumberOfImages - 1;
    tvkFileInformationFree(&info);
    if (params.ImageWanted > 0) {
        Picture lastPage;
        expectDocumented(tvkLoad(file.path().c_str(), &lastPage, &params, nullptr));
    }
    if (tvkFileInformation(file.path().c_str(), format, flags, &info) == tvkOk) {
        EXPECT_GT(info.FileSize, 0);
    }
    tvkFileInformationFree(&info);
}

void damage(const std::string& whole, int format, size_t trials)
{
    const uint32_t everything = tvkLoadComments | tvkLoadTexts | tvkLoadMetadata | tvkLoadJpegQuality;
    MemoryFile file;
    const size_t step = whole.size() / trials + 1;
    for (size_t length = 0; length < whole.size(); length += length < trials / 2 ? 1 : step) {
        file.write(whole.substr(0, length));
        readDamaged(file, format, length & 1 ? everything | tvkLoadDamaged : everything);
    }
    std::mt19937 random(1);  // the same damage in every run
    const uint32_t flags[] = {0, tvkLoadReduced, tvkLoadDamaged, tvkLoadReduced | tvkLoadDamaged};
    const size_t head = std::min<size_t>(whole.size(), trials);
    for (size_t at = 0; at < head; ++at) {
        std::string changed = whole;
        static const char values[] = {0, 1, 127, -128, -1};
        changed[at] = values[random() % 5];
        if (at % 4 == 0)
            changed[random() % changed.size()] ^= char(1 << random() % 8);
        file.write(changed);
        readDamaged(file, format, everything | flags[at % 4]);
    }
}

TEST(Formats, SurviveDamage)
{
    tvkMemoryLimit = 16 << 20;  // sizes that only a damaged header claims are refused quickly
    for (const WriterCase& row : writerCases()) {
        SCOPED_TRACE(std::string(row.format) + ", type " + std::to_string(row.type));
        damage(saved(row), tvkFormatGetIndex(row.format), row.isDrawn ? mostDrawings : mostTrials);
    }
    for (const ReaderCase& row : readerCases()) {
        SCOPED_TRACE(std::string(row.format) + ": " + row.what);
        damage(row.file, tvkFormatGetIndex(row.format), row.isDrawn ? mostDrawings : mostTrials);
    }
}

TEST(Formats, AdmitThatAPartIsMissing)
{
    for (const WriterCase& row : writerCases()) {
        if (row.isDrawn || !strcmp(row.format, "jpeg"))  // what is missing is left white, or made up
            continue;
        SCOPED_TRACE(std::string(row.format) + ", type " + std::to_string(row.type));
        const std::string whole = saved(row);
        const MemoryFile file(whole.substr(0, whole.size() / 2));
        TVK_LOAD_PARAMS params;
        tvkDefaultLoadParams(&params);
        params.Format = int16_t(tvkFormatGetIndex(row.format));
        Picture picture;
        EXPECT_NE(tvkLoad(file.path().c_str(), &picture, &params, nullptr), tvkOk);
    }
}

}  // namespace
