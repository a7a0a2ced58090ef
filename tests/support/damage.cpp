/*
 * Feeds shortened and altered copies of a file to the loader and checks that it answers with a
 * documented result instead of crashing. Each copy is written to the same file and read back by
 * path: as a picture, as its last page if there are several, and for its information. The
 * undamaged content can also be kept as a seed in a folder named by the environment.
 */
#include "tests/support/damage.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <random>
#include <utility>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "tests/support/picture.h"

namespace {

void expectDocumented(short result)
{
    static const int documented[] = {tvkOk,       tvkNoMemory, tvkNotRecognised, tvkReadError,
                                     tvkDeclined, tvkCorrupt,  tvkCodecFailed};
    EXPECT_TRUE(std::count(std::begin(documented), std::end(documented), result)) << "answer " << result;
}

void readDamaged(const std::string& path, int format, uint32_t flags)
{
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Format = int16_t(format);
    params.Flags = flags;
    params.UseEmbeddedThumbnail = 1;
    // A size is wanted only together with the flag for reduced loading; -1 goes with the others.
    params.WantedWidth = params.WantedHeight = flags & tvkLoadReduced ? 8 : -1;
    Picture picture;
    TVK_FILEINFO info;
    const short result = tvkLoad(path.c_str(), &picture, &params, &info);
    expectDocumented(result);
    EXPECT_EQ(result == tvkOk, picture.Data != nullptr);
    // Taken before the information is freed. Pages count from 0, so a single image gives 0 and is
    // not read again.
    params.ImageWanted = info.NumberOfImages - 1;
    tvkFileInformationFree(&info);
    if (params.ImageWanted > 0) {
        Picture lastPage;
        expectDocumented(tvkLoad(path.c_str(), &lastPage, &params, nullptr));
    }
    if (tvkFileInformation(path.c_str(), format, flags, &info) == tvkOk) {
        EXPECT_GT(info.FileSize, 0);
    }
    tvkFileInformationFree(&info);
}

}  // namespace

void keepAsSeed(const std::string& content, int format, const std::string& name)
{
    const std::filesystem::path path = name;
    const char* const folder = getenv("RAVINEX_SEEDS");
    if (!folder)
        return;
    std::filesystem::path seed = folder;
    std::filesystem::create_directories(seed);
    // Named by a hash of the content, so the same content lands in the same file instead of piling
    // up.
    seed /= std::to_string(std::hash<std::string>()(content));
    // The name's own extension wins; the usual one of the format serves only a name without any.
    const char* const usual = tvkFormatGetDefaultSuffix(format);
    std::ofstream(seed.replace_extension(path.has_extension() || !usual ? path.extension() : usual))
        << content;
}

// The copies are written to file but read through path, so path must lead to that file. The number
// of trials must not be 0.
void damage(const std::string& whole, int format, size_t trials, MemoryFile& file, const std::string& path)
{
    keepAsSeed(whole, format, path);
    const uint32_t everything = tvkLoadComments | tvkLoadTexts | tvkLoadMetadata | tvkLoadJpegQuality;
    // The added 1 keeps the step above 0 for files shorter than trials. With 1000 bytes and 100
    // trials, the lengths 0 to 50 are all tried, then every 11th.
    const size_t step = whole.size() / trials + 1;
    for (size_t length = 0; length < whole.size(); length += length < trials / 2 ? 1 : step) {
        file.write(whole.substr(0, length));
        readDamaged(path, format, length & 1 ? everything | tvkLoadDamaged : everything);
    }
    std::mt19937 random(1);  // the same damage in every run
    const uint32_t flags[] = {0, tvkLoadReduced, tvkLoadDamaged, tvkLoadReduced | tvkLoadDamaged};
    const size_t head = std::min<size_t>(whole.size(), trials);
    for (size_t at = 0; at < head; ++at) {
        // The exchange puts a 0 in place and returns the old byte; if that was 0 already, nothing
        // has changed and the reading is spared.
        std::string changed = whole;
        // A width, a depth or a number of samples may be 0.
        if (std::exchange(changed[at], '\0')) {
            file.write(changed);
            readDamaged(path, format, everything);
        }
        static const char values[] = {0, 1, 127, -128, -1};
        // This replaces the 0 set above, so one byte differs from the whole, and for every fourth
        // position also a random bit anywhere.
        changed[at] = values[random() % 5];
        if (at % 4 == 0)
            changed[random() % changed.size()] ^= char(1 << random() % 8);
        file.write(changed);
        readDamaged(path, format, everything | flags[at % 4]);
    }
}

void damage(const std::string& whole, int format, size_t trials)
{
    MemoryFile file;
    damage(whole, format, trials, file, file.path());
}
