// Codecs that would end the whole program, or wait for ever, when memory is short.
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include <fstream>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "tests/formats/cases.h"
#include "tests/support/memoryfile.h"

namespace {

// What the work returns in a process that gets no more than a little memory.
int whenMemoryIsShort(const std::function<int()>& work)
{
    const pid_t child = fork();
    if (child == 0) {
        rlim_t pages = 0;
        std::ifstream("/proc/self/statm") >> pages;
        const rlim_t most = pages * rlim_t(getpagesize()) + (64 << 20);
        const rlimit both = {most, most};
        setrlimit(RLIMIT_AS, &both);
        _exit(work());
    }
    int status = 0;
    waitpid(child, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
}

TEST(Room, IsAskedForBeforeACodecStarts)
{
    for (const char* const format : {"heic", "avif", "jpegxl"}) {
        SCOPED_TRACE(format);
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

}  // namespace
