// Folders that others may write to.
#include "libtvk/core/io/linkguard.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <thread>

#include "libtvk/core/io/safefile.h"
#include "libtvk/edit/wholefile.h"
#include "tests/support/files.h"

namespace {

// Any user but the one who runs the tests.
const uid_t somebodyElse = 1;

std::string read(const std::string& path)
{
    // A result other than 0 counts as refused, whatever the reason, so a missing file looks the
    // same.
    std::string content;
    return tvkReadWholeFile(path.c_str(), &content) ? "refused" : content;
}

TEST(LinkGuard, ReadsAndReplacesNothingElsewhereHoweverOftenTheFolderIsSwapped)
{
    const TemporaryFolder folder;
    const std::string hot = folder.file("hot/"), elsewhere = folder.file("private");
    std::filesystem::create_directories(hot + "sub");
    std::filesystem::create_directories(elsewhere);
    writeFile(hot + "sub/x", "theirs");
    writeFile(elsewhere + "/x", "private");
    std::filesystem::create_symlink(elsewhere, hot + "link");
    // lchown() changes the link itself, where chown() would change the folder it leads to.
    if (lchown((hot + "link").c_str(), somebodyElse, somebodyElse))
        GTEST_SKIP() << "only root can make another user's link";

    std::atomic<bool> isDone = false;
    std::thread swapper([&] {
        // Swaps both names in a single step. "sub" therefore exists at every moment, either as the
        // real folder or as the link to the private one, and a refusal doesn't come from a missing
        // name.
        while (!isDone)
            renameat2(AT_FDCWD, (hot + "sub").c_str(), AT_FDCWD, (hot + "link").c_str(), RENAME_EXCHANGE);
    });
    int found = 0, refused = 0;
    // Works for as long as it lives; the reads and writes below aren't handed it.
    const LinkGuard guard({{hot, hot}});
    for (int i = 0; i < 500; ++i) {
        const std::string content = read(hot + "sub/x");
        (content == "theirs" ? found : refused) += 1;
        EXPECT_NE(content, "private");
        SafeFile output;
        if (output.begin(hot + "sub/x")) {
            // The same content as before, so that later rounds still recognise the file after it
            // has been replaced.
            writeFile(output.path(), "theirs");
            output.commit();
        }
    }
    isDone = true;
    swapper.join();
    // Both outcomes must have occurred, or the swaps never met a read and the test has shown
    // nothing.
    EXPECT_GT(found, 0);
    EXPECT_GT(refused, 0);
    EXPECT_EQ(read(elsewhere + "/x"), "private");
}

// The links of the user and of the system lead where they always do.
TEST(LinkGuard, TellsTheUsersLinksFromOthers)
{
    const TemporaryFolder folder;
    const std::string hot = folder.file("hot/");
    std::filesystem::create_directories(hot);
    std::filesystem::create_directories(folder.file("large"));
    writeFile(folder.file("large/x"), "large");
    std::filesystem::create_symlink("../large/x", hot + "own");
    std::filesystem::create_symlink("../large", hot + "out");
    std::filesystem::create_symlink("../large/x", hot + "others");
    // Without root the link can't be given away and remains the user's own, so the expectations
    // below depend on this.
    const bool isRoot = !lchown((hot + "others").c_str(), somebodyElse, somebodyElse);

    const LinkGuard guard({{hot, hot}});
    EXPECT_EQ(read(hot + "own"), "large");
    EXPECT_EQ(read(hot + "out/x"), "refused");  // its pictures were not put here
    EXPECT_EQ(read(hot + "others"), isRoot ? "refused" : "large");
    // Each name writes itself through its link. Writing through "out" works, although reading
    // through it was refused above.
    for (const char* const name : {"own", "out/y", "others"}) {
        SafeFile output;
        if (output.begin(hot + name)) {
            writeFile(output.path(), name);
            output.commit();
        }
    }
    // "own" and "others" lead to the same file. If the second is refused, the text of the first
    // remains; otherwise the last one wins.
    EXPECT_EQ(read(folder.file("large/x")), isRoot ? "own" : "others");
    EXPECT_EQ(read(folder.file("large/y")), "out/y");
}

}  // namespace
