/*
 * Supplies AVIF rows to the shared case tables and checks that encoding keeps to the allowed
 * number of threads. A second thread counts the threads of the process while a picture is written,
 * and the highest count is compared with the one from before.
 */
#include <dirent.h>

#include <atomic>
#include <thread>

#include "libtvk/api/library.h"
#include "tests/formats/cases.h"

namespace {

void lossless(TVK_SAVE_PARAMS& params)
{
    params.AvifSpeed = 8;
    params.AvifColorLossless = params.AvifAlphaLossless = 1;
}
void lossy(TVK_SAVE_PARAMS& params)
{
    params.AvifSpeed = 8;
    params.AvifFormat = 2;
    params.AvifColorMax = params.AvifAlphaMax = 10;
}

const CaseRows rows(
    {
        {"avif", tvkTypeRgb, 47, 33, 0, lossless},
        {"avif", tvkTypeArgb, 30, 17, 0, lossless, 256, tvkTypeRgba},
        {"avif", tvkTypeRgb, 47, 33, 80, lossy},
    },
    {});

int threadCount()
{
    int count = -2;  // "." and ".."
    DIR* const threads = opendir("/proc/self/task");
    while (readdir(threads))
        ++count;
    closedir(threads);
    return count;
}

TEST(Avif, IsWrittenOnAsManyProcessorsAsAllowed)
{
    const int usual = tvkGetOmpMaxThread();
    for (const int allowed : {1, 3}) {
        tvkSetOmpMaxThread(allowed);
        std::atomic<bool> isDone(false);
        int most = 0;
        std::thread watch([&] {
            while (!isDone)
                most = std::max(most, threadCount());
        });
        const int before = threadCount();
        saved({"avif", tvkTypeRgb, 700, 700, 0, lossless});
        isDone = true;
        // most isn't atomic, so it may be read only once the watcher has ended.
        watch.join();
        // The calling thread is one of those allowed, so 3 allowed must add just 2; the watcher is
        // in both counts.
        EXPECT_EQ(most - before, allowed - 1);
    }
    tvkSetOmpMaxThread(usual);
}

}  // namespace
