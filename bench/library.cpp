// Processor time of the library's steps for one photo of 12 megapixels, on one thread.
#include <benchmark/benchmark.h>

#include "libtvk/api/filter.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/library.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/core/module.h"

namespace {

// Runs single library operations on a generated picture and lets Google Benchmark time them. Most
// cases wrap their call in a lambda for run(), which makes the source once, before the timed loop,
// and hands the operation an empty target in each round. readRows() instead plays the part of a
// format reader and passes rows through the library's block functions. The registrations below
// each function supply pixel types, sizes and strengths, so two cases that differ in one argument
// show what that argument costs.
const int width = 4000, height = 3000;

// The seed is fixed, so each call with the same type gives the same bytes and runs stay
// comparable. The caller frees the bitmap.
TVK_BITMAP photo(int type)
{
    TVK_BITMAP bitmap;
    tvkAllock(&bitmap, type, 4, width, height);
    uint32_t noise = 1;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < bitmap.BytesPerLine; ++x) {
            // A linear congruential generator; the unsigned product is meant to wrap at 32 bits.
            noise = noise * 1664525 + 1013904223;
            // A slope that rises by one every 32 bytes or rows, plus noise of 0 to 15 from the top
            // four bits, which are the least regular in such a generator. At x = 320, y = 0 the
            // value lies between 10 and 25. Past 255 the cast wraps to 0. x counts bytes, not
            // pixels, so the loop suits every pixel type.
            tvkRow(&bitmap, y)[x] = (unsigned char)((x + y) / 32 + (noise >> 28));
        }
    return bitmap;
}

// Times an operation that writes its result to a new bitmap.
template <class Operation>
void run(benchmark::State& state, int type, const Operation& operation)
{
    // By default Google Benchmark's CPU time covers only the thread that runs the loop; work
    // handed to other threads would be missing from it.
    tvkSetOmpMaxThread(1);
    TVK_BITMAP from = photo(type);
    for (auto _ : state) {
        // Zeroed in each round, so that an operation that fails before it allocates leaves an
        // empty bitmap for tvkFree(), not garbage.
        TVK_BITMAP to = {};
        if (operation(&from, &to))
            state.SkipWithError("failed");
        // This is inside the timed loop, so each figure includes releasing the target.
        tvkFree(&to);
    }
    tvkFree(&from);
}

void copy(benchmark::State& state)
{
    run(state, tvkTypeRgb, [](TVK_BITMAP* from, TVK_BITMAP* to) { return tvkCopy(from, to, nullptr); });
}
BENCHMARK(copy)->Unit(benchmark::kMillisecond);

// Times the transfer of rows from a format reader into the bitmap.
void readRows(benchmark::State& state, uint32_t flags, int bits)
{
    for (auto _ : state) {
        // Bitmap, facts and context are made anew in each round, so setting up and closing the
        // transfer are part of the time. The context only points to the first two, which must
        // therefore outlive it.
        TVK_BITMAP bitmap = {};
        TVK_FILEINFO facts = {};
        _ld_fileio context = {};
        context.Bitmap = &bitmap;
        context.Info = &facts;
        tvkDefaultLoadParams(&context.Params);
        _ld_info info;
        LoadInfoInit(&info);
        info.Flags = flags;
        info.Width = width;
        info.Height = height;
        info.BitsPerPlane = int16_t(bits);
        // At 24 bits a row takes 4000 * 24 / 8 = 12000 bytes, at 32 bits 16000.
        info.BytesPerPlane = width * bits / 8;
        if (InitializeReadBlock(&context, &info))
            state.SkipWithError("failed");
        for (int y = 0; y < height; ++y)
            ReadBlock(&context, -1, y, 1);
        // Closes the transfer after the last row, while the bitmap and the facts that the context
        // points to still exist; they are freed next.
        ExitReadBlock(&context, 0, 0, nullptr);
        tvkFree(&bitmap);
        tvkFileInformationFree(&facts);
    }
}
BENCHMARK_CAPTURE(readRows, rgb, 0, 24)->Unit(benchmark::kMillisecond);
// Same depth as the case above, so the difference between the two is the cost of the flag.
BENCHMARK_CAPTURE(readRows, bgr, FlagBgr, 24)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(readRows, cmyk, FlagCmyk, 32)->Unit(benchmark::kMillisecond);

void resize(benchmark::State& state, int type, int newWidth, int newHeight, short filter)
{
    run(state, type,
        [&](TVK_BITMAP* from, TVK_BITMAP* to) { return tvkResize(from, to, newWidth, newHeight, filter); });
}
// The macro turns its second argument into text for the case's name, which is why it may contain
// spaces.
BENCHMARK_CAPTURE(resize, rgb half lanczos, tvkTypeRgb, 2000, 1500, tvkFilterLanczos)
    ->Unit(benchmark::kMillisecond);
// 4000 / 1024 is 3.90625, so unlike in the halving cases target pixels do not line up with whole
// source pixels.
BENCHMARK_CAPTURE(resize, rgb 1024 lanczos, tvkTypeRgb, 1024, 768, tvkFilterLanczos)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(resize, rgb half average, tvkTypeRgb, 2000, 1500, tvkFilterAverage)
    ->Unit(benchmark::kMillisecond);
// Each target pixel stands for 20 x 20 = 400 source pixels.
BENCHMARK_CAPTURE(resize, rgb thumbnail, tvkTypeRgb, 200, 150, tvkFilterAverage)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(resize, rgb half nearest, tvkTypeRgb, 2000, 1500, tvkFilterNearest)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(resize, rgb larger, tvkTypeRgb, 6000, 4500, tvkFilterLanczos)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(resize, grey half lanczos, tvkTypeGrey, 2000, 1500, tvkFilterLanczos)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(resize, cmyk half lanczos, tvkTypeCmyk, 2000, 1500, tvkFilterLanczos)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(resize, alpha half lanczos, tvkTypeRgba, 2000, 1500, tvkFilterLanczos)
    ->Unit(benchmark::kMillisecond);

void turn(benchmark::State& state, int type, int angle)
{
    run(state, type, [&](TVK_BITMAP* from, TVK_BITMAP* to) {
        return tvkRotate(from, to, angle, nullptr, nullptr, nullptr);
    });
}
BENCHMARK_CAPTURE(turn, rgb 90, tvkTypeRgb, 90)->Unit(benchmark::kMillisecond);
// The name is text here too, not a subtraction; the formatting of the minus sign has no effect on
// the angle.
BENCHMARK_CAPTURE(turn, rgb - 90, tvkTypeRgb, -90)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(turn, rgb 180, tvkTypeRgb, 180)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(turn, rgb 5, tvkTypeRgb, 5)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(turn, rgba 90, tvkTypeRgba, 90)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(turn, grey 90, tvkTypeGrey, 90)->Unit(benchmark::kMillisecond);
// With eight pixels to a byte, a quarter turn has to collect each target byte from eight source
// rows.
BENCHMARK_CAPTURE(turn, bits 90, tvkTypeBit, 90)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(turn, bits 180, tvkTypeBit, 180)->Unit(benchmark::kMillisecond);

void flip(benchmark::State& state, int type)
{
    run(state, type, [&](TVK_BITMAP* from, TVK_BITMAP* to) { return tvkFlipHorizontal(from, to, nullptr); });
}
BENCHMARK_CAPTURE(flip, rgb, tvkTypeRgb)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(flip, grey, tvkTypeGrey)->Unit(benchmark::kMillisecond);

// At namespace scope, so that lambdas without captures can use it.
const unsigned char white[4] = {255, 255, 255, 255};

void crop(benchmark::State& state)
{
    const int rect[4] = {100, 100, width - 200, height - 200};
    run(state, tvkTypeRgb, [&](TVK_BITMAP* from, TVK_BITMAP* to) { return tvkCrop(from, to, rect); });
}
BENCHMARK(crop)->Unit(benchmark::kMillisecond);

void canvas(benchmark::State& state)
{
    run(state, tvkTypeRgb, [](TVK_BITMAP* from, TVK_BITMAP* to) {
        return tvkCanvasResize(from, to, width + 200, height + 200, white, 4);
    });
}
BENCHMARK(canvas)->Unit(benchmark::kMillisecond);

void mergeAlpha(benchmark::State& state)
{
    run(state, tvkTypeRgba,
        [](TVK_BITMAP* from, TVK_BITMAP* to) { return tvkMergeWithAlpha(from, to, white); });
}
BENCHMARK(mergeAlpha)->Unit(benchmark::kMillisecond);

void turnSmoothly(benchmark::State& state, int type, double angle)
{
    run(state, type, [&](TVK_BITMAP* from, TVK_BITMAP* to) { return tvkRotate2(from, to, white, angle); });
}
// The same angle as in "turn/rgb 5", but through tvkRotate2(), so the two can be compared.
BENCHMARK_CAPTURE(turnSmoothly, rgb 5, tvkTypeRgb, 5)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(turnSmoothly, rgb 45, tvkTypeRgb, 45)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(turnSmoothly, rgba 5, tvkTypeRgba, 5)->Unit(benchmark::kMillisecond);

// The filters timed below share this signature, so one function serves them all. The third
// argument is passed as null, and the meaning of the last depends on the filter.
typedef short (*Filter)(TVK_BITMAP*, TVK_BITMAP*, const int*, int);

void filter(benchmark::State& state, int type, Filter operation, int value)
{
    run(state, type, [&](TVK_BITMAP* from, TVK_BITMAP* to) { return operation(from, to, nullptr, value); });
}
BENCHMARK_CAPTURE(filter, edges, tvkTypeRgb, tvkConvolveIndex, 5)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(filter, average, tvkTypeRgb, tvkAverage, 7)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(filter, blur, tvkTypeRgb, tvkBlur, 50)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(filter, alpha blur, tvkTypeRgba, tvkBlur, 50)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(filter, sharpen, tvkTypeRgb, tvkSharpen, 50)->Unit(benchmark::kMillisecond);

void stackBlur(benchmark::State& state)
{
    run(state, tvkTypeRgb, [](TVK_BITMAP* from, TVK_BITMAP* to) { return tvkStackBlur(from, to, 20); });
}
BENCHMARK(stackBlur)->Unit(benchmark::kMillisecond);

void unsharpMask(benchmark::State& state)
{
    run(state, tvkTypeRgb,
        [](TVK_BITMAP* from, TVK_BITMAP* to) { return tvkUnsharpMask(from, to, nullptr, 2, 1.5, 3); });
}
BENCHMARK(unsharpMask)->Unit(benchmark::kMillisecond);

}  // namespace

// Supplies main(), which runs the cases that the macros above registered during static
// initialisation.
BENCHMARK_MAIN();
