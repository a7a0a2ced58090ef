// Against colour fringes: red and blue become green plus the median of their differences from it.
#include "libtvk/raw/raw.h"

namespace {

// Each pass filters red and then blue through filterChannel, which copies the channel aside,
// gathers the nine differences from green around a pixel and lets medianOf pick the middle one.
// Green is read but not changed, and whatever the fourth channel held is lost.
int medianOf(std::array<int, 9> values)
{
    static const uint8_t network[19][2] = {{1, 2}, {4, 5}, {7, 8}, {0, 1}, {3, 4}, {6, 7}, {1, 2},
                                           {4, 5}, {7, 8}, {0, 3}, {5, 8}, {4, 7}, {3, 6}, {1, 4},
                                           {2, 5}, {4, 7}, {4, 2}, {6, 4}, {4, 2}};
    // The order of the exchanges matters: they bring the median to place 4 without sorting the
    // rest fully.
    for (const auto& [low, high] : network)
        if (values[low] > values[high])
            std::swap(values[low], values[high]);
    return values[4];
}

// The fourth channel is scratch space for the unfiltered values.
void filterChannel(RAW& raw, int channel)
{
    raw.share_rows(0, raw.height, [&](int row) {
        for (int col = 0; col < raw.width; ++col)
            raw.image_row(row)[col][3] = raw.image_row(row)[col][channel];
    });
    // Needs the finished copy of the rows above and below. Edge pixels lack a full 3 x 3 square
    // and keep their values.
    raw.share_rows(1, raw.height - 1, [&](int row) {
        for (int col = 1; col < raw.width - 1; ++col) {
            std::array<int, 9> differences;
            for (int i = 0; i < 9; ++i) {
                const RawPixel& neighbour = raw.image_row(row - 1 + i / 3)[col - 1 + i % 3];
                differences[i] = neighbour[3] - neighbour[1];
            }
            RawPixel& pixel = raw.image_row(row)[col];
            // Green 100 with a median of -300 would give -200, hence the clipping.
            pixel[channel] = clip16(medianOf(differences) + pixel[1]);
        }
    });
}

}  // namespace

void RAW::median_filter()
{
    for (int pass = 0; pass < median_passes; ++pass)
        for (const int channel : {0, 2})
            filterChannel(*this, channel);
}
