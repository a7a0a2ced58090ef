/*
 * Manages the buffers of a raw load, tells which colour a cell has, and spreads the work of the
 * stages over several threads. The allocating methods keep ownership in PixelBlock members and set
 * plain pointers such as raw_image, which are valid only until the block is released or replaced.
 * Cancellation travels through poll(), whose RawStop ends the clearing of buffers and the loops of
 * share_work alike.
 */
#include "libtvk/raw/raw.h"

#include <strings.h>

#include <numeric>
#include <utility>

#include "libtvk/core/module.h"
#include "libtvk/core/threads.h"
#include "libtvk/raw/decoders/shared/bitstream.h"

namespace {

// clang-format off
const char patternTable[16][17] = {
    "2113232032301210", "0302013101120332", "2332311331212003", "0101020220301321",
    "3112010213130130", "2003323120203221", "2331212121123001", "1002300303032123",
    "2331121032302313", "1020303201120102", "0113322113302132", "2320013020123010",
    "1312323202011030", "0203100113323221", "2132312103020202", "0310020321311313",
};
// clang-format on

PixelBlock allocate(int64_t bytes)
{
    PixelBlock block(tvkPixelsAllock(bytes));
    if (!block)
        throw std::bad_alloc();
    return block;
}

// Touching fresh memory is slow, so this polls for cancellation between chunks.
uint16_t* clear(RAW& raw, const PixelBlock& block, int64_t bytes)
{
    const int64_t piece = 4 << 20;
    for (int64_t done = 0; done < bytes; done += piece) {
        memset(block.get() + done, 0, size_t(std::min(piece, bytes - done)));
        raw.poll();
    }
    return reinterpret_cast<uint16_t*>(block.get());
}

}  // namespace

RAW::RAW(_ld_fileio* context) : load_context(context)
{
    std::iota(std::begin(curve), std::end(curve), 0);
}

int RAW::fcol(int row, int col) const
{
    // This table is anchored at the sensor's corner, hence the margins. The mask also wraps
    // negative numbers: -6 becomes 10.
    if (cfa_pattern == tablePattern)
        return patternTable[(row + top_margin) & 15][(col + left_margin) & 15] - '0';
    // Adding 6 keeps the remainder from turning negative for rows and columns down to -6: -1 gives
    // 5.
    if (cfa_pattern == xtransPattern)
        return xtrans[(row + 6) % 6][(col + 6) % 6];
    return pattern_color(row, col);
}

RAW::Size RAW::pattern_size() const
{
    return cfa_pattern == tablePattern    ? Size{16, 16}
           : cfa_pattern == xtransPattern ? Size{6, 6}
                                          : Size{2, 8};
}

void RAW::allocate_raw_image()
{
    const int64_t bytes = int64_t(raw_height + spareRows) * raw_width * 2;
    // The member owns the block before clear runs, because clear may throw. raw_image is set only
    // once everything is zero.
    m_rawImage = allocate(bytes);
    raw_image = clear(*this, m_rawImage, bytes);
}

void RAW::allocate_mosaic()
{
    const int64_t bytes = int64_t(height) * width * 2;
    m_mosaic = allocate(bytes);
    mosaic = clear(*this, m_mosaic, bytes);
    mosaic_step = width;
}

PixelBlock RAW::allocate_image(int rows, int columns)
{
    // The new block is allocated before the exchange, so a failed allocation leaves the old image
    // in place. The caller can read the returned block while filling the new one; dropping it
    // frees the memory.
    PixelBlock before = std::exchange(m_image, allocate(int64_t(rows) * columns * int64_t(sizeof(RawPixel))));
    image = reinterpret_cast<RawPixel*>(m_image.get());
    image_height = rows;
    image_width = columns;
    return before;
}

void RAW::clear_image()
{
    clear(*this, m_image, int64_t(image_height) * image_width * int64_t(sizeof(RawPixel)));
}

void RAW::release_cells()
{
    m_rawImage.reset();
    m_mosaic.reset();
    raw_image = mosaic = nullptr;
}

void RAW::count_errors(const uint16_t* cells, int count, uint16_t largest)
{
    int errors = 0;
    for (int i = 0; i < count; ++i)
        errors += cells[i] > largest;
    data_errors += errors;
}

void RAW::poll()
{
    // Only the thread that started the load may call the caller's callback.
    if (std::this_thread::get_id() == m_thread && tvkCheck(load_context))
        stopped = true;
    // `stopped` is atomic and shared, so workers throw at their next poll after the loading thread
    // has set it.
    if (stopped)
        throw RawStop();
    require(!ran_out, "The sensor data are cut short");
}

void RAW::poll(const BitStream& bits)
{
    ran_out |= bits.cut();
    poll();
}

void RAW::share_work(int pieces, const std::function<void(int)>& work)
{
    // Each thread takes the next free number, so pieces must not depend on the order in which they
    // run.
    std::atomic<int> next{0};
    const int threads = std::min(tvkPartsFor(int64_t(height) * width * int64_t(sizeof(RawPixel))), pieces);
    tvkInParallel(std::max(threads, 1), [&](int) {
        try {
            for (int piece; (piece = next++) < pieces;) {
                work(piece);
                poll();
            }
        } catch (...) {
            // Leaves no further piece to the other threads; they still finish or abandon the one
            // they are working on.
            next = pieces;
            throw;
        }
    });
}

void RAW::share_rows(int first, int end, const std::function<void(int)>& work)
{
    const int band = 16;
    // Rounds up, so the last band may be shorter: with first = 5 and end = 40 there are 3 bands,
    // starting at rows 5, 21 and 37.
    share_work((end - first + band - 1) / band, [&](int piece) {
        const int top = first + piece * band;
        for (int row = top; row < std::min(top + band, end); ++row)
            work(row);
    });
}

const char* my_strcasestr(const char* text, const char* pattern)
{
    const size_t length = strlen(pattern);
    for (; *text; ++text)
        if (strncasecmp(text, pattern, length) == 0)
            return text;
    return nullptr;
}

const char* my_memmem(const char* data, size_t size, const char* pattern, size_t patternSize)
{
    // Zero bytes count as ordinary data here, unlike in my_strcasestr. An empty pattern matches at
    // the start.
    const size_t place = std::string_view(data, size).find(std::string_view(pattern, patternSize));
    return place == std::string_view::npos ? nullptr : data + place;
}
