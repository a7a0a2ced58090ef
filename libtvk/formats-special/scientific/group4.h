/*
 * Loads a one-bit picture by handing readWholePicture a function that runs the fax decoder over
 * the strip's bytes, and counts it as whole only if every row was decoded without damage.
 */
#pragma once

#include "libtvk/formats-special/shared/raster.h"
#include "libtvk/formats/fax/fax.h"

// A one-bit picture that is one strip of CCITT Group 4 codes.
inline short readGroup4Strip(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, int64_t offset,
                             FaxFillOrder order)
{
    raster.Compression = CompressionGroup4;
    return readWholePicture(stream, context, raster, offset, [&](ByteReader& in, ByteSink& picture) {
        FAX3_STATE state = {};
        state.Compression = FaxGroup4;
        state.FillOrder = order;
        state.Width = raster.Width;
        state.RowBytes = raster.BytesPerPlane;
        if (Fax3Initialize(&state))
            throw std::bad_alloc();
        Fax3PreDecode(&state);
        const int rows = tvkDecodeFax(in.data(), in.left(), picture.data(), raster.Height, &state);
        const bool isWhole = rows == raster.Height && !state.Damaged;
        // The state is released only after its damage mark has been read into `isWhole`.
        Fax3Free(&state);
        return isWhole;
    });
}
