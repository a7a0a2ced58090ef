// The tests that every family's cases get.
#include "tests/special/cases.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <filesystem>
#include <set>
#include <utility>

#include "libtvk/api/formats.h"
#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/formattable.h"
#include "tests/special/loading.h"
#include "tests/support/damage.h"
#include "tests/support/samples.h"

namespace fs = std::filesystem;

// Pieces go in by rising offset, so where two overlap the later offset wins. A piece that runs
// over the end lengthens the file: a 2-byte piece at offset 3 of 4 gives 5 bytes. An offset beyond
// the size throws.
std::string placed(size_t size, const std::map<size_t, std::string>& pieces)
{
    std::string file = zeros(size);
    for (const auto& [offset, piece] : pieces)
        file.replace(offset, piece.size(), piece);
    return file;
}

std::string repeated(const std::string& piece, int count)
{
    std::string all;
    while (count-- > 0)
        all += piece;
    return all;
}

std::string zlibPacked(const std::string& data)
{
    uLongf size = compressBound(data.size());
    // The buffer has the worst-case size because compress needs its capacity on entry. It then
    // sets size to the bytes really written, and substr drops the rest.
    std::string packed = zeros(size);
    compress(reinterpret_cast<Bytef*>(&packed[0]), &size, reinterpret_cast<const Bytef*>(data.data()),
             data.size());
    return packed.substr(0, size);
}

std::string written(const char* format, const TVK_BITMAP& picture)
{
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex(format));
    const MemoryFile file;
    return tvkSave(file.path().c_str(), &picture, &params) == tvkOk ? file.read() : "";
}

std::string commonFile(const char* format)
{
    // A gif row holds 16 palette indices, any other format's row 48 channel values. In the top
    // left 8 x 8 pixels red is 1, which is index 1 or the triple 255, 0, 0; elsewhere it is 0,
    // which is index 0 or 0, 0, 255.
    const bool indexed = !strcmp(format, "gif");
    Numbers rows(16);
    for (size_t y = 0; y < 16; ++y)
        for (int x = 0; x < 16; ++x) {
            const int red = x < 8 && y < 8;
            const std::vector<int> pixel = indexed ? std::vector{red} : std::vector{255 * red, 0, 255 * !red};
            rows[y].insert(rows[y].end(), pixel.begin(), pixel.end());
        }
    Picture picture(indexed ? tvkTypePalette : tvkTypeRgb, rows);
    return written(format, indexed ? picture.colours({{0, 0, 255}, {255, 0, 0}}) : picture);
}

MadeFile::MadeFile(const char* format, const char* name, std::string content, int width, int height,
                   std::vector<Spot> spots)
    : format(format),
      name(name),
      content(std::move(content)),
      width(width),
      height(height),
      spots(std::move(spots))
{
}

MadeFile wrapping(const char* format, const char* name, const std::string& content)
{
    // The tolerance is set for each wrapped file, whatever format is embedded. The three spots lie
    // well inside their quadrants, where lossy compression blurs the red and blue edge least.
    const int jpegLoss = 12;
    return MadeFile(format, name, content, 16, 16, {{2, 2, 0xFF0000}, {13, 2, 0x0000FF}, {2, 13, 0x0000FF}})
        .within(jpegLoss);
}

namespace {

// ---- For both kinds of files ----

// A cut file is refused, or said to be damaged, or has lost nothing that a pixel needs.
void expectHonestWhenCut(const std::string& whole, MemoryFile& file, const std::string& path, int page)
{
    // The reference must be loaded before the loop, since each round overwrites the file at this
    // same path.
    const Loaded original(path, page);
    ASSERT_EQ(original.result, tvkOk);
    const size_t size = whole.size();
    // For 100 bytes the lengths are 20, 50, 89 and 99: two deep cuts, one just over a tenth and
    // one of a single byte.
    for (const size_t length : {size / 5, size / 2, size - size / 10 - 1, size - 1}) {
        file.write(whole.substr(0, length));
        const Loaded cut(path, page, original.formatIndex);
        // A page of no stated height that is cut between two rows looks sound. Its source must stay.
        const bool isKeptPage =
            cut.flags & tvkPictureHoldsMore && cut.picture.Height < original.picture.Height;
        if (cut.result == tvkOk && !(cut.flags & tvkPictureIncomplete) && !isKeptPage) {
            EXPECT_EQ(difference(original.picture, cut.picture, 0), "")
                << "cut to " << length << " of " << size << " bytes";
        }
    }
}

void damageQuickly(const std::string& whole, MemoryFile& file, const std::string& path, size_t trials)
{
    // The format is found by loading the path, so the file must be whole when this is called.
    const int format = Loaded(path).formatIndex;
    ASSERT_GE(format, 0);
    // The limit is a global of the library, lowered to 4 MiB for the damaged loads. It is put back
    // below, or the tests that follow would run under it. The check above returns before it is
    // touched.
    const int64_t limit = std::exchange(tvkMemoryLimit, 4 << 20);  // what only a damaged header claims
    damage(whole, format, trials, file, path);
    tvkMemoryLimit = limit;
}

// ---- Real files ----

struct SampleFile {
    Sample sample;
    fs::path path;
    // Expected pictures by page number, counted from 0.
    std::map<int, fs::path> pictures;
};

std::vector<SampleFile> filesOf(const std::vector<Sample>& samples)
{
    // The map joins all pictures of one file into one entry and sorts the files, as a directory is
    // listed in no fixed order.
    std::map<fs::path, SampleFile> files;
    for (const Sample& sample : samples) {
        const fs::path folder = samplePath("special/" + sample.path);
        EXPECT_TRUE(fs::exists(folder)) << folder;
        // A case for a single file ends here. It only replaces settings further down, so its
        // folder needs a case of its own to be listed.
        if (!fs::is_directory(folder))
            continue;
        for (const fs::path& picture : fs::directory_iterator(folder)) {
            // Dropping .png leaves the sample's name or that name and a page: a.koa.2.png gives
            // a.koa.2, which does not exist, so page becomes 2 and the path a.koa. The check for
            // existence comes first, so that a sample really called a.2 keeps its name.
            fs::path path = fs::path(picture).replace_extension();
            int page = 0;
            if (!fs::exists(path) && sscanf(path.extension().c_str(), ".%d", &page) == 1)
                path.replace_extension();
            if (picture.extension() == ".png" && fs::is_regular_file(path))
                files.try_emplace(path, SampleFile{sample, path, {}}).first->second.pictures[page] = picture;
        }
    }
    std::vector<SampleFile> list;
    for (auto& [path, file] : files) {
        // The file's own case replaces the folder's entirely; nothing is merged, so it must repeat
        // settings such as ignoringAlpha. The empty format is filled in afterwards because the
        // replacement may lack one too.
        for (const Sample& sample : samples)
            if (path == samplePath("special/" + sample.path))
                file.sample = sample;
        if (file.sample.format.empty())
            file.sample.format = path.parent_path().filename();
        list.push_back(file);
    }
    return list;
}

void expectAlike(const Sample& sample, const TVK_BITMAP& expected, const TVK_BITMAP& found)
{
    ASSERT_EQ(found.Width, expected.Width);
    ASSERT_GE(found.Height, expected.Height);
    // Extra rows are accepted up to moreRows but not compared. These checks also keep the loops
    // below inside both pictures.
    ASSERT_LE(found.Height, expected.Height + sample.moreRows);
    const bool hasAlpha = expected.Type & tvkAlphaTypes || expected.TransparentIndex >= 0 ||
                          (expected.ColorMap && expected.ColorMap[tvkColorMapHasAlpha]);
    const size_t channels = hasAlpha && sample.comparesAlpha ? 4 : 3;
    int odd = 0;
    double sum = 0;
    std::string first;
    for (int y = 0; y < expected.Height; ++y)
        for (int x = 0; x < expected.Width; ++x) {
            const Colour a = colourAt(expected, x, y), b = colourAt(found, x, y);
            int largest = 0;
            // Where the expected pixel is fully transparent its colour means nothing, so only
            // alpha is compared, or nothing at all when there are 3 channels.
            for (size_t c = a[3] == 0 ? 3 : 0; c < channels; ++c) {
                largest = std::max(largest, std::abs(a[c] - b[c]));
                sum += std::abs(a[c] - b[c]);
            }
            if (largest > sample.tolerance && odd++ == 0)
                first = "first at " + std::to_string(x) + ", " + std::to_string(y) + ": " +
                        testing::PrintToString(b) + " instead of " + testing::PrintToString(a);
        }
    // The mean is per channel and replaces the count of odd pixels: a sum of 1200 over 10 x 10
    // pixels and 3 channels is 4, which fails a limit of 4. Otherwise a pixel is odd once one
    // channel is off by more than the tolerance.
    if (sample.mean > 0)
        EXPECT_LT(sum / expected.Width / expected.Height / double(channels), sample.mean);
    else
        EXPECT_LE(odd, sample.oddPixels) << first;
}

void readSamples(const std::vector<Sample>& samples)
{
    for (const SampleFile& file : filesOf(samples))
        for (const auto& [page, picture] : file.pictures) {
            SCOPED_TRACE(picture.string());
            const Loaded found(file.path, page);
            EXPECT_EQ(found.result, tvkOk) << found.errorText;
            if (found.result != tvkOk)
                continue;
            EXPECT_EQ(found.format, file.sample.format);
            EXPECT_EQ(found.flags, file.sample.flags);
            // The expected PNG is read by the same library. The temporary Loaded lives until the
            // call returns, so its picture stays valid during the comparison.
            expectAlike(file.sample, Loaded(picture).picture, found.picture);
        }
    for (const Sample& sample : samples) {
        // With an error code a missing "refused" folder gives an empty range instead of an
        // exception.
        std::error_code none;
        for (const fs::path& path :
             fs::directory_iterator(samplePath("special/" + sample.path + "/refused"), none))
            EXPECT_NE(Loaded(path).result, tvkOk) << path;
    }
}

void cutSamples(const std::vector<Sample>& samples)
{
    const size_t largestDamaged = 64 << 10, trials = 16;
    for (const SampleFile& sample : filesOf(samples)) {
        SCOPED_TRACE(sample.path.string());
        Folder folder;
        // Companion files with the same stem are linked in, as a format may need them. For a.koa
        // that takes a.pal but not a.koa.png, whose stem is a.koa. Only the copy added below is
        // cut and damaged.
        for (const fs::path& other : fs::directory_iterator(sample.path.parent_path()))
            if (other != sample.path && other.stem() == sample.path.stem())
                fs::create_symlink(other, folder.path(other.filename()));
        const std::string whole = readFile(sample.path), path = folder.path(sample.path.filename());
        MemoryFile& file = folder.add(sample.path.filename(), whole);
        expectHonestWhenCut(whole, file, path, 0);
        // The last cut left the file one byte short, and damageQuickly needs it whole to find the
        // format.
        file.write(whole);
        if (whole.size() <= largestDamaged)
            damageQuickly(whole, file, path, trials);
    }
}

// ---- Files made by hand ----

typedef void (*MadeFileTest)(const MadeFile& made, MemoryFile& file, const std::string& path);

void readMadeFile(const MadeFile& made, MemoryFile&, const std::string& path)
{
    const Loaded found(path, made.page);
    ASSERT_EQ(found.result, tvkOk) << found.errorText;
    EXPECT_EQ(found.format, made.format);
    EXPECT_EQ(found.flags, made.flags);
    EXPECT_EQ(found.pages, made.pages);
    ASSERT_EQ(found.picture.Width, made.width);
    ASSERT_EQ(found.picture.Height, made.height);
    for (const Spot& spot : made.spots) {
        // Splits 0xRRGGBB: 0x352879 becomes 53, 40, 121. Alpha is compared as well, under the same
        // tolerance.
        const Colour expected = {int(spot.colour >> 16), int(spot.colour >> 8 & 255), int(spot.colour & 255),
                                 spot.alpha};
        const Colour colour = colourAt(found.picture, spot.x, spot.y);
        EXPECT_TRUE(std::equal(colour.begin(), colour.end(), expected.begin(),
                               [&](int a, int b) { return std::abs(a - b) <= made.tolerance; }))
            << "at " << spot.x << ", " << spot.y << ": " << testing::PrintToString(colour) << " instead of "
            << testing::PrintToString(expected);
    }
    // Asking for the information alone must give the same format and page count as the full load.
    TVK_FILEINFO info;
    EXPECT_EQ(tvkFileInformation(path.c_str(), -1, 0, &info, made.page), tvkOk);
    EXPECT_EQ(info.Format, found.formatIndex);
    EXPECT_EQ(info.NumberOfImages, made.pages);
    tvkFileInformationFree(&info);
}

void cutMadeFile(const MadeFile& made, MemoryFile& file, const std::string& path)
{
    expectHonestWhenCut(made.content, file, path, made.page);
}

void damageMadeFile(const MadeFile& made, MemoryFile& file, const std::string& path)
{
    const size_t trials = 64;
    damageQuickly(made.content, file, path, trials);
}

void runOnEach(const std::vector<MadeFile>& files, MadeFileTest test)
{
    for (const MadeFile& made : files) {
        SCOPED_TRACE(made.format + ": " + made.name);
        // A new folder for each case keeps side files and damaged content from reaching the next
        // one. Side files are added first, so they are there when the test loads the main file.
        Folder folder;
        for (const auto& [name, content] : made.sideFiles)
            folder.add(name, content);
        test(made, folder.add(made.name, made.content), folder.path(made.name));
    }
}

// ---- Registration ----

void addTest(const char* family, const char* name, const std::function<void()>& body)
{
    struct FamilyTest : testing::Test {
        std::function<void()> body;
        void TestBody() override { body(); }
    };
    // The capture by value copies body, although it is a reference here. The factory runs long
    // after addTest has returned, when a reference would dangle. GoogleTest deletes the object it
    // gets.
    testing::RegisterTest(family, name, nullptr, nullptr, __FILE__, __LINE__, [=]() -> testing::Test* {
        FamilyTest* const test = new FamilyTest;
        test->body = body;
        return test;
    });
}

// Each function adds the formats that a family has cases for.
std::vector<std::function<void(std::set<std::string>&)>>& coverage()
{
    // A static inside the function exists from the first call on. SpecialCases objects in other
    // source files add to it during static initialisation, whose order between files is not fixed.
    static std::vector<std::function<void(std::set<std::string>&)>> families;
    return families;
}

TEST(Specialists, AllHaveACase)
{
    std::set<std::string> covered;
    for (const auto& add : coverage())
        add(covered);
    for (const _tvk_format& row : tvkModuleRows(false))
        covered.insert(row.Name);
    for (const _tvk_format& row : tvkFormats()) {
        // Only formats that can be loaded and are found by extension or content need a case; the
        // others pass. Rows from modules count as covered.
        const bool isFound = row.Load && (*row.Extensions || row.Flags & ByContent);
        EXPECT_TRUE(!isFound || covered.count(row.Name)) << row.Name;
    }
}

}  // namespace

SpecialCases::SpecialCases(const char* family, std::vector<Sample> (*samples)(),
                           std::vector<MadeFile> (*madeFiles)())
{
    if (samples) {
        // Runs during static initialisation, so it only registers tests and calls neither table
        // function. The capture run = test makes a copy because C++17 lambdas cannot capture a
        // structured binding by name.
        for (const auto& [name, test] : {std::pair("Samples", readSamples), {"CutSamples", cutSamples}})
            addTest(family, name, [samples, run = test] {
                SKIP_WITHOUT_SAMPLES();
                run(samples());
            });
        coverage().push_back([=](std::set<std::string>& formats) {
            for (const Sample& sample : samples())
                formats.insert(sample.format.empty() ? sample.path : sample.format);
        });
    }
    if (madeFiles) {
        for (const auto& [name, test] : {std::pair("MadeFiles", readMadeFile),
                                         {"CutMadeFiles", cutMadeFile},
                                         {"Damage", damageMadeFile}})
            addTest(family, name, [madeFiles, run = test] { runOnEach(madeFiles(), run); });
        coverage().push_back([=](std::set<std::string>& formats) {
            for (const MadeFile& made : madeFiles())
                formats.insert(made.format);
        });
    }
}
