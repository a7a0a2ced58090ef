#pragma once

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/module.h"

// For codecs that decode a picture at once: the place for all its rows. That is the bitmap itself when it
// takes them as they are, which saves the memory and a copy. Only for loads that InitializeReadBlock has
// accepted; its destructor closes the rows.
class WholePicture {
public:
    WholePicture(_ld_fileio* context, const _ld_info& info);
    ~WholePicture() { ExitReadBlock(context_, 0, 0, nullptr); }
    WholePicture(const WholePicture&) = delete;
    WholePicture& operator=(const WholePicture&) = delete;

    unsigned char* rows() const { return rows_; }  // null without memory
    size_t step() const { return step_; }          // from one row to the next
    size_t size() const { return step_ * size_t(info_.Height - 1) + rowBytes_; }

    // Hands over the rows from the first one on, as many as the codec could decode.
    short deliver(int count);

private:
    _ld_fileio* context_;
    const _ld_info& info_;
    size_t rowBytes_, step_;
    unsigned char* rows_;
    PixelBlock own_;
};
