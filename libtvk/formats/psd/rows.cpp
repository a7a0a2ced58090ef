#include "libtvk/formats/psd/rows.h"

#include <algorithm>

// The next bytes of the file, fewer when it ends before.
ByteReader PsdRows::next(size_t size)
{
    const size_t leastPiece = 1 << 16;
    if (piece_.size() - at_ < size && !ended_) {
        piece_.resize(std::max(size, leastPiece));
        at_ = 0;
        fseeko(stream_->File, place_, SEEK_SET);
        piece_.resize(fread(piece_.data(), 1, piece_.size(), stream_->File));
        ended_ = piece_.empty();
    }
    return ByteReader(piece_.data() + at_, std::min(size, piece_.size() - at_));
}

bool PsdRows::read(unsigned char* row)
{
    const bool packed = !sizes_.empty();
    const size_t size = packed ? sizes_[row_++] : rowBytes_;
    // The least economical coder takes twice the row; a damaged size may be anything.
    ByteReader in = next(std::min(size, 2 * rowBytes_ + 2));
    at_ = std::min(at_ + size, piece_.size());
    place_ += int64_t(size);
    if (packed)
        return tvkUnpackBits(in, row, int(rowBytes_)) == tvkOk;
    in.copy(row, rowBytes_);
    return !in.cut();
}
