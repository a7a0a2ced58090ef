// Whatever happens to an editor, the picture is whole afterwards.
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "libtvk/core/bitmap/memory.h"
#include "tests/edit/folder.h"
#include "tests/formats/tifffile.h"

namespace {

namespace fs = std::filesystem;

const uid_t nobody = 65534;

const std::string small = makeJpeg({24, 16});
// The PNG text has a zero inside, so its length is given: 7 letters, the zero and one more letter
// make 9.
const std::string jpeg = twoPictures(small, small),
                  png = pngFile(pngChunk("tEXt", std::string("Comment\0a", 9)), "");
const std::string tiff =
    file({2, 2}, "abcd", {{TiffXmp, "<old/>", Byte}, {TiffPhotoshop, iptcBlock.substr(14), Byte}});

// Turns a reading function, which returns 0 on success, into a yes or no with a list of its own
// for each call.
template <class Get>
bool reads(const char* path, const Get& get)
{
    Picture owner;
    return !get(path, &owner.Metadata);
}

// The content is a reference, so the strings above must be defined before this table and outlive
// it. edit answers true for success; functions that return tvkOk, which is 0, are therefore
// negated.
const struct Editor {
    const std::string& content;
    bool (*edit)(const char* path);
} editors[] = {
    {jpeg, [](const char* path) { return !tvkJPEGSetComment(path, "note"); }},
    {jpeg,
     [](const char* path) { return !tvkJPEGSetDate(path, "2020:01:02 03:04:05", nullptr, nullptr, 90); }},
    {jpeg, [](const char* path) { return !tvkJPEGSetThumbnail(path, small.data(), int(small.size())); }},
    {jpeg, [](const char* path) { return !tvkJPEGRotateThumbnail(path, 90); }},
    {jpeg,
     [](const char* path) {
         return reads(path, tvkJPEGGetIPTC) &&
                !tvkJPEGSetIPTC(path, iptcBlock.data(), int(iptcBlock.size()), nullptr, 0, nullptr, 0);
     }},
    {jpeg, [](const char* path) -> bool { return tvkJpegLosslessTransform2(path, path, 0, 8, 8, 8, 6, 1); }},
    {jpeg, [](const char* path) -> bool { return tvkMetadataRemove(path, 0x908); }},
    {png,
     [](const char* path) {
         char text[4];
         return !tvkPNGGetComment(path, text, sizeof text) && !tvkPNGSetComment(path, "note");
     }},
    {png,
     [](const char* path) {
         return reads(path, tvkPNGGetIPTC) &&
                !tvkPNGSetIPTC(path, iptcBlock.data(), int(iptcBlock.size()), nullptr, 0);
     }},
    {tiff,
     [](const char* path) {
         return !tvkTIFFEditBlocks(path, [](tvkTiffBlocks& blocks) { blocks = {"", "", "<new/>"}; });
     }},
};

// The status of a process that does nothing else.
template <class Work>
int inProcess(const Work& work)
{
    // Limits, signal handlers and user changes made by the work stay in the child.
    const pid_t child = fork();
    // _exit skips the destructors and exit handlers that the child inherited, so it neither cleans
    // up nor reports for the test program.
    if (!child)
        _exit(work());
    int status = 0;
    waitpid(child, &status, 0);
    // This is the raw wait status: the signal's number for a killed process and 0 for one that
    // returned 0. An exit code needs WEXITSTATUS.
    return status;
}

TEST_F(Editing, OutlastsAFullDiskAndAKill)
{
    for (const bool isKilled : {false, true}) {
        for (const Editor& editor : editors) {
            write(editor.content);
            const int status = inProcess([&] {
                // A write beyond byte 50 of any file raises SIGXFSZ. When ignored, the write fails
                // as on a full disk; otherwise the handler kills the process in the middle of the
                // edit.
                const rlimit few = {50, 50};
                signal(SIGXFSZ, isKilled ? [](int) { raise(SIGKILL); } : SIG_IGN);
                setrlimit(RLIMIT_FSIZE, &few);
                return editor.edit(path);
            });
            // The 0 is the false of an edit that reported its failure.
            EXPECT_EQ(status, isKilled ? SIGKILL : 0);
            EXPECT_TRUE(read() == editor.content);
            // A failed edit has to clear away its temporary file, so that only the picture is left
            // in the folder. A killed one has no chance to.
            EXPECT_TRUE(isKilled || std::distance(fs::directory_iterator(folder), {}) == 1);
        }
    }
}

TEST_F(Editing, KeepsOwnerModeLinksAndNeighbours)
{
    const std::string link = folder + "/link";
    fs::create_symlink("picture", link);
    // Names that a careless editor might choose for its backup or temporary file; they belong to
    // someone else and must survive.
    for (const char* const name : {"/picture.bak", "/pictur_"})
        std::ofstream(folder + name) << "mine";
    for (const Editor& editor : editors) {
        write(editor.content);
        // Giving a file away takes root. For other users chown fails and the file stays with the
        // one who runs the test.
        const uid_t owner = chown(path, nobody, nobody) ? getuid() : nobody;
        chmod(path, 0640);
        EXPECT_TRUE(editor.edit(link.c_str()));
        EXPECT_FALSE(read() == editor.content);
        struct stat facts;
        stat(path, &facts);
        EXPECT_EQ(facts.st_mode & 0777, 0640u);
        EXPECT_EQ(facts.st_uid, owner);
        // The edit went through the link, so the file behind it must have changed while the link
        // itself is still one.
        EXPECT_TRUE(fs::is_symlink(link));
        EXPECT_EQ(read("picture.bak") + read("pictur_"), "minemine");
    }
}

TEST_F(Editing, RefusesProtectedFilesAndThoseOfOthers)
{
    write(jpeg);
    // Everyone may create files in the folder, so a refusal can only come from the picture itself.
    chmod(folder.c_str(), 0777);
    const bool isRoot = !geteuid();
    // Root tries a write-protected file and one that all may write but that belongs to root, as a
    // user who could not give a replacement back to its owner. Other users try 0444 twice.
    for (const mode_t mode : {0444, isRoot ? 0666 : 0444}) {
        chmod(path, mode);
        // If the change of user fails, the work returns 0, which is not the expected answer, so
        // the test fails and does not pass by accident.
        const int status =
            inProcess([&] { return isRoot && setuid(nobody) ? 0 : tvkJPEGSetComment(path, "note"); });
        EXPECT_EQ(WEXITSTATUS(status), tvkCannotCreate);
        EXPECT_TRUE(read() == jpeg);
    }
}

// The sanitizers watch.
TEST_F(Editing, SurvivesDamage)
{
    // A damaged size field could ask for a huge picture; 16 MiB keeps such requests small. The
    // usual limit is put back at the end for the tests that follow.
    const int64_t usualLimit = std::exchange(tvkMemoryLimit, 16 << 20);
    std::mt19937 random(1);
    for (const Editor& editor : editors) {
        // About 200 places for each editor at most: 1000 bytes give a step of 1000 / 200 + 1 = 6.
        // The fixed seed makes each run hit the same places.
        const size_t step = editor.content.size() / 200 + 1;
        for (size_t at = random() % step; at < editor.content.size(); at += step) {
            std::string changed = editor.content;
            static const char values[] = {0, 1, 127, -128, -1};
            changed[at] = values[random() % 5];
            for (const std::string& damaged : {changed, editor.content.substr(0, at)}) {
                write(damaged);
                // An edit may succeed on damaged input, but if it reports failure the file must be
                // as it was.
                EXPECT_TRUE(editor.edit(path) || read() == damaged) << &editor - editors << " at " << at;
            }
        }
    }
    tvkMemoryLimit = usualLimit;
}

}  // namespace
