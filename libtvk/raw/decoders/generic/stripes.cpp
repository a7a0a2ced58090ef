// A mosaic as one lossless JPEG: Canon's CR2 files and many others. The lines of the JPEG are just a sequence
// of cells, which fill the sensor row by row, in vertical stripes, or as two interlaced fields.
#include "libtvk/raw/decoders/shared/ljpeg.h"

namespace {

const uint32_t interlacedFlag = 1;
const int shiftedSensorWidth = 3984;  // its cells lie two places too far right

struct Run {
    int64_t place;  // in raw_image
    int64_t length;
};

// The destination of the cells from this index of the sequence up to the edge of its stripe.
Run runInStripe(const RAW& raw, int64_t cell)
{
    const int fullStripes = raw.stripe_layout[0], fullWidth = raw.stripe_layout[1];
    const int64_t stripeCells = int64_t(fullWidth) * raw.raw_height;
    const int64_t stripe = std::min<int64_t>(cell / stripeCells, fullStripes);
    const int width = stripe < fullStripes ? fullWidth : raw.stripe_layout[2];
    RAW::require(width > 0 && stripe * fullWidth + width <= raw.raw_width);
    cell -= stripe * stripeCells;
    const int shift = raw.raw_width == shiftedSensorWidth ? 2 : 0;
    return {cell / width * raw.raw_width + stripe * fullWidth + cell % width - shift, width - cell % width};
}

void store(RAW& raw, const Run& run, const uint16_t* samples)
{
    const int64_t end = std::min(run.length, int64_t(raw.raw_height) * raw.raw_width - run.place);
    for (int64_t i = std::max<int64_t>(0, -run.place); i < end; ++i)
        raw.raw_image[run.place + i] = raw.curve[samples[i]];
}

}  // namespace

void RAW::lossless_jpeg_load_raw()
{
    masked_area = MaskedArea::InnerSides;
    jhead frame;
    require(ljpeg_start(frame), ljpegRefused);
    const bool striped = stripe_layout[0] != 0;
    require(!striped || stripe_layout[1] != 0);

    const int64_t cells = int64_t(raw_height) * raw_width;
    const int lineCells = frame.lineSamples();
    int64_t done = 0;
    for (int line = 0; line < frame.rows && done < cells; ++line, done += lineCells) {
        const uint16_t* const samples = ljpeg_row(line, frame);
        if (striped) {
            for (int64_t i = 0; i < lineCells && done + i < cells;) {
                Run run = runInStripe(*this, done + i);
                run.length = std::min(run.length, lineCells - i);
                store(*this, run, samples + i);
                i += run.length;
            }
        } else if (decoder_flags & interlacedFlag) {
            const int64_t row = line & 1 ? height - 1 - line / 2 : line / 2;
            store(*this, {row * raw_width + done % raw_width, lineCells}, samples);
        } else {
            store(*this, {done, lineCells}, samples);
        }
    }
    const int64_t needed =
        striped ? cells : int64_t(top_margin + height - 1) * raw_width + left_margin + width;
    require(done >= std::min(needed, cells), "The sensor data are cut short");
}
