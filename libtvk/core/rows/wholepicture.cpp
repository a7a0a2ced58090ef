#include "libtvk/core/rows/wholepicture.h"

WholePicture::WholePicture(_ld_fileio* context, const _ld_info& info)
    : context_(context), info_(info), rowBytes_(size_t(tvkStoredRowBytes(info)))
{
    rows_ = tvkRowPlace(context, &step_);
    if (rows_ != info.Buffer)
        return;
    step_ = rowBytes_;
    own_.reset(tvkPixelsAllock(int64_t(rowBytes_) * info.Height));
    rows_ = own_.get();
}

short WholePicture::deliver(int count)
{
    for (int y = 0; y < count; ++y) {
        size_t step;
        if (own_)
            memcpy(info_.Buffer, rows_ + y * step_, rowBytes_);
        else
            tvkRowPlace(context_, &step);
        if (const short stop = ReadBlock(context_, -1, -1, 1))
            return stop;
    }
    return tvkOk;
}
