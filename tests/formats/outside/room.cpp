// Codecs that would end the whole program, or wait for ever, when memory is short.
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include <atomic>
#include <chrono>
#include <fstream>
#include <optional>
#include <thread>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "libtvk/formats-outside/shared/room.h"
#include "tests/formats/cases.h"
#include "tests/support/memoryfile.h"

namespace {

// What the work returns in a process that gets no more than a little memory.
int whenMemoryIsShort(const std::function<int()>& work, rlim_t bytesLeft = 64 << 20)
{
    // The limit holds for the child alone, and a codec that aborts takes only the child with it.
    const pid_t child = fork();
    if (child == 0) {
        rlim_t pages = 0;
        std::ifstream("/proc/self/statm") >> pages;
        // The limit covers the whole address space, so what the process already occupies (the
        // first number in statm, in pages) is added to the bytes left.
        const rlim_t most = pages * rlim_t(getpagesize()) + bytesLeft;
        const rlimit both = {most, most};
        setrlimit(RLIMIT_AS, &both);
        _exit(work());
    }
    int status = 0;
    waitpid(child, &status, 0);
    // An exit status is never negative, so the negated signal number cannot be mistaken for a
    // result of the work.
    return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
}

TEST(Room, IsAskedForBeforeACodecStarts)
{
    for (const char* const format : {"heic", "avif", "jpegxl"}) {
        SCOPED_TRACE(format);
        // Saved before the limit applies, so that a failure of load below comes from reading.
        const MemoryFile file(saved({format, tvkTypeRgb}));
        const auto load = [&] {
            Picture picture;
            TVK_LOAD_PARAMS params;
            tvkDefaultLoadParams(&params);
            params.Format = int16_t(tvkFormatGetIndex(format));
            return tvkLoad(file.path().c_str(), &picture, &params, nullptr);
        };
        const auto save = [&] {
            Picture picture;
            paint(&picture, tvkTypeRgb, 47, 33);
            TVK_SAVE_PARAMS params;
            tvkDefaultSaveParams(&params);
            params.Format = int16_t(tvkFormatGetIndex(format));
            return tvkSave(MemoryFile().path().c_str(), &picture, &params);
        };
        EXPECT_EQ(whenMemoryIsShort(load), tvkNoMemory);
        EXPECT_EQ(whenMemoryIsShort(save), tvkNoMemory);
    }
}

TEST(Room, IsWaitedForWhileAnotherCodecHasIt)
{
    // Each request is six tenths of the limit: one fits, two together do not.
    const int64_t most = 1 << 30, wanted = most / 10 * 6;
    const auto work = [&] {
        std::optional<CodecRoom> first(std::in_place, wanted, 1);
        std::atomic<bool> hasEnded = false, isRight = false;
        std::thread other([&] {
            const CodecRoom second(wanted, 1);
            isRight = hasEnded && second.isThere();
        });
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        // Set before the room is given back. Had the second request not waited, it would have seen
        // false.
        hasEnded = true;
        first.reset();
        other.join();
        // A request for the whole limit must be refused at once; waiting could not help, as the
        // process already uses some of it.
        return isRight && !CodecRoom(most, 1).isThere();
    };
    // The bool arrives as exit status 1, while a crash gives a negative number.
    EXPECT_EQ(whenMemoryIsShort(work, most), true);
}

}  // namespace
