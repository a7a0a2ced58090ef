// Processor time for developing camera raw files on one thread, by our own code and by LibRaw, with the
// program's default options:  bench-raw FILE... "share" is our time divided by LibRaw's. The two take turns,
// so a busy machine slows both.
#include <benchmark/benchmark.h>

#include <cstring>
#include <ctime>

#include "libtvk/api/library.h"
#include "libtvk/api/load.h"

namespace {

// In milliseconds; negative when the load fails.
double timeOfLoad(const char* path, bool fullSize, bool withLibRaw)
{
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.CRAWHighResolution = fullSize;
    params.CameraRawUseLibRaw = withLibRaw;
    params.CameraRawAutomaticBalance = params.CameraRawUseColorMatrix = params.CameraRawSrgb = 1;
    params.CameraRawCameraBalance = 0;
    params.CameraRawBrightness = 1;

    TVK_BITMAP bitmap;
    const clock_t start = clock();
    const short result = tvkLoad(path, &bitmap, &params, nullptr);
    const double time = 1000.0 * double(clock() - start) / CLOCKS_PER_SEC;
    tvkFree(&bitmap);
    return result == tvkOk ? time : -1;
}

void develop(benchmark::State& state, const char* path, bool fullSize)
{
    double ours = 0, theirs = 0;
    for (auto _ : state) {
        const double time = timeOfLoad(path, fullSize, false), libRawTime = timeOfLoad(path, fullSize, true);
        if (time < 0 || libRawTime < 0)
            return state.SkipWithError("failed");
        state.SetIterationTime(time / 1000);
        ours += time;
        theirs += libRawTime;
    }
    state.counters["LibRaw ms"] = theirs / double(state.iterations());
    state.counters["share"] = ours / theirs;
}

}  // namespace

int main(int count, char** arguments)
{
    benchmark::Initialize(&count, arguments);
    tvkInitLibraryEx(false);
    tvkSetOmpMaxThread(1);
    for (int i = 1; i < count; ++i) {
        for (const bool fullSize : {true, false}) {
            const std::string name = basename(arguments[i]) + std::string(fullSize ? "/full" : "/half");
            benchmark::RegisterBenchmark(name.c_str(), develop, arguments[i], fullSize)
                ->UseManualTime()
                ->Iterations(3)
                ->Unit(benchmark::kMillisecond);
        }
    }
    benchmark::RunSpecifiedBenchmarks();
    tvkExitLibrary();
}
