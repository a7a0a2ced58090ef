// Every transform ("move") is an optional transposition followed by mirrorings. Blocks move in units (MCUs)
// that hold whole blocks of all components; a partial unit at the right or bottom edge cannot be mirrored,
// and stays where it is.
//
// TurboJPEG's tjTransform would not do: it refuses uncommon samplings, misplaces the grid for cropping a
// turned 4:2:2 picture, and does not optimise the Huffman tables.
#include "libtvk/edit/jpegblocks.h"

#include <cstring>
#include <utility>

namespace {

// One axis of the transformed picture, in pixels.
struct Axis {
    // The start moves back to a unit boundary and the length grows by as much, so the far edge
    // stays as asked: with units of 16, from 20 and size 30 give start 16 and length 34. A
    // rectangle that leaves the picture is refused before anything changes.
    bool crop(int from, int size)
    {
        if (from < 0 || size < 1 || size > whole - from)
            return false;
        start = from - from % unit;
        length = from + size - start;
        return true;
    }
    void trim()
    {
        // Only a result that reaches the partial unit at the far edge loses it. With a whole of
        // 100 and units of 16, both sides come to 6 and the length drops from 100 to 96; a crop
        // that ends earlier keeps its length. A length below one unit is kept, since nothing would
        // be left of it.
        if (mirrors && length >= unit && start / unit + length / unit == whole / unit)
            length -= length % unit;
    }
    int units() const { return (length + unit - 1) / unit; }

    // The source position of a block of the result, in a component with `sampling` blocks per unit.
    int source(int block, int sampling, bool* isMirrored) const
    {
        // Places count from the edge of the whole picture, so the crop's start is added first. For
        // a whole of 100, units of 16 and a sampling of 2, places 0 to 11 lie in whole units: 0
        // comes from 11, while 12 is in the partial unit and stays.
        const int place = block + start / unit * sampling, mirrored = whole / unit * sampling;
        *isMirrored = mirrors && place < mirrored;
        return *isMirrored ? mirrored - 1 - place : place;
    }

    int whole, unit;
    bool mirrors;
    int start = 0, length = whole;
};

void transpose(const JCOEF* from, JCOEF* to)
{
    for (int y = 0; y < DCTSIZE; ++y)
        for (int x = 0; x < DCTSIZE; ++x)
            to[y * DCTSIZE + x] = from[x * DCTSIZE + y];
}

// Mirroring negates the DCT coefficients of odd frequency.
void mirror(JCOEF* block, bool across, bool down)
{
    for (int y = 0; y < DCTSIZE; ++y) {
        // Coefficients that are odd in both directions change sign twice, so a half turn leaves
        // them as they are.
        const int even = down && y % 2 ? -1 : 1, odd = across ? -even : even;
        for (int x = 0; x < DCTSIZE; x += 2, block += 2) {
            block[0] = JCOEF(block[0] * even);
            block[1] = JCOEF(block[1] * odd);
        }
    }
}

// Holds plain values only: libjpeg's longjmp skips destructors.
class Mover {
public:
    Mover(jpeg_decompress_struct* source, JpegMove move) : m_source(source), m_swaps(swapsSides(move))
    {
        const bool isGrey = source->num_components == 1;  // then the sampling means nothing
        across = {int(source->image_width), DCTSIZE * (isGrey ? 1 : source->max_h_samp_factor), false};
        down = {int(source->image_height), DCTSIZE * (isGrey ? 1 : source->max_v_samp_factor), false};
        // From here on the axes are those of the result. The mirror flags are set after this swap
        // because a move transposes first: a turn by 90 degrees is a transposition mirrored
        // across.
        if (m_swaps)
            std::swap(across, down);
        const bool both = move == MoveTurn180 || move == MoveTransverse;
        across.mirrors = both || move == MoveFlipHorizontal || move == MoveTurn90;
        down.mirrors = both || move == MoveFlipVertical || move == MoveTurn270;
        for (int i = 0; i < source->num_components; ++i) {
            const jpeg_component_info& component = source->comp_info[i];
            m_samplings[i] = isGrey    ? Sampling{1, 1}
                             : m_swaps ? Sampling{component.v_samp_factor, component.h_samp_factor}
                                       : Sampling{component.h_samp_factor, component.v_samp_factor};
        }
    }

    // The result lives as long as the decoder.
    jvirt_barray_ptr* read()
    {
        // Cropping at the right or bottom alone moves no block, so the decoder's own arrays will
        // do and describe() just states the smaller size.
        if (!m_swaps && !across.mirrors && !down.mirrors && !across.start && !down.start)
            return jpeg_read_coefficients(m_source);
        // These requests must precede jpeg_read_coefficients, which allocates the arrays requested
        // so far.
        for (int i = 0; i < m_source->num_components; ++i)
            m_moved[i] = m_source->mem->request_virt_barray(
                common(), JPOOL_IMAGE, FALSE, JDIMENSION(across.units() * m_samplings[i].across),
                JDIMENSION(down.units() * m_samplings[i].down), JDIMENSION(m_samplings[i].down));
        const jvirt_barray_ptr* const stored = jpeg_read_coefficients(m_source);
        for (int i = 0; i < m_source->num_components; ++i)
            move(stored[i], m_moved[i], m_samplings[i]);
        return m_moved;
    }

    void describe(jpeg_compress_struct* result) const
    {
        jpeg_copy_critical_parameters(m_source, result);
        result->image_width = JDIMENSION(across.length);
        result->image_height = JDIMENSION(down.length);
        for (int i = 0; i < result->num_components; ++i) {
            result->comp_info[i].h_samp_factor = m_samplings[i].across;
            result->comp_info[i].v_samp_factor = m_samplings[i].down;
        }
        // Transposed coefficients need transposed divisors. With x below y each pair is swapped
        // just once. The tables are the encoder's copies, so the source keeps its own.
        for (JQUANT_TBL* const table : result->quant_tbl_ptrs)
            for (int y = 0; m_swaps && table && y < DCTSIZE; ++y)
                for (int x = 0; x < y; ++x)
                    std::swap(table->quantval[y * DCTSIZE + x], table->quantval[x * DCTSIZE + y]);
    }

    Axis across = {}, down = {};

private:
    struct Sampling {
        int across, down;
    };

    j_common_ptr common() const { return reinterpret_cast<j_common_ptr>(m_source); }
    JBLOCKROW rowOf(jvirt_barray_ptr blocks, int y, bool toWrite) const
    {
        // The row is valid until another row of the same array is requested. move() can hold a row
        // of the result while it reads, because the source is a different array.
        return *m_source->mem->access_virt_barray(common(), blocks, JDIMENSION(y), 1, toWrite);
    }

    void move(jvirt_barray_ptr from, jvirt_barray_ptr to, Sampling sampling) const
    {
        for (int y = 0; y < down.units() * sampling.down; ++y) {
            const JBLOCKROW row = rowOf(to, y, true);
            bool mirrorsAcross, mirrorsDown;
            const int fromY = down.source(y, sampling.down, &mirrorsDown);
            for (int x = 0; x < across.units() * sampling.across; ++x) {
                const int fromX = across.source(x, sampling.across, &mirrorsAcross);
                // When the sides are swapped, a column of the result is a row of the source, so
                // fromX selects the row here.
                if (m_swaps)
                    transpose(rowOf(from, fromX, false)[fromY], row[x]);
                else
                    memcpy(row[x], rowOf(from, fromY, false)[fromX], sizeof(JBLOCK));
                mirror(row[x], mirrorsAcross, mirrorsDown);
            }
        }
    }

    jpeg_decompress_struct* const m_source;
    const bool m_swaps;
    Sampling m_samplings[MAX_COMPONENTS] = {};
    jvirt_barray_ptr m_moved[MAX_COMPONENTS] = {};
};

}  // namespace

bool jpegMoveBlocks(JpegDecoder* from, JpegEncoder* to, const JpegRecoding& recoding)
{
    Mover mover(&from->jpeg, recoding.move);
    if (recoding.width &&
        (!mover.across.crop(recoding.x, recoding.width) || !mover.down.crop(recoding.y, recoding.height)))
        return false;
    if (recoding.trim) {
        mover.across.trim();
        mover.down.trim();
    }
    jvirt_barray_ptr* blocks = nullptr;
    // Missing data show only once the coefficients have been read. The blocks belong to the
    // decoder, which must therefore outlive the encoder's work.
    return from->run([&] { blocks = mover.read(); }) && !from->dataMissing() && to->run([&] {
        mover.describe(&to->jpeg);
        // Set after describe(), because jpeg_copy_critical_parameters resets it to the default.
        to->jpeg.optimize_coding = TRUE;
        jpeg_write_coefficients(&to->jpeg, blocks);
        jpeg_finish_compress(&to->jpeg);
    });
}
