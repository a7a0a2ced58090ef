// PackBits, the run-length coding of many formats.
#include <algorithm>
#include <memory>
#include <new>

#include "module.h"

// A head below 128 announces head + 1 literal bytes, one above 128 a byte to repeat 257 - head
// times, and 128 does nothing: 2 copies three bytes, 254 repeats one byte three times.
short tvkUnpackBits(ByteReader& in, unsigned char* row, int rowBytes)
{
    int done = 0;
    while (done < rowBytes && !in.cut()) {
        const int head = in.u8(), left = rowBytes - done;
        if (head < 128) {
            const int count = std::min(head + 1, left);
            in.copy(row + done, size_t(count));
            // Literals beyond the row are passed over, so that the next head is read from the
            // right place.
            in.skip(size_t(head + 1 - count));
            done += count;
        } else if (head > 128) {
            const int count = std::min(257 - head, left);
            memset(row + done, in.u8(), size_t(count));
            done += count;
        }
    }
    return in.cut() ? tvkReadError : tvkOk;
}

short PlaneUnPackbits(_tvk_iostream_* stream, unsigned char* row, int rowBytes)
{
    // Reads ahead, for the least economical writer, and gives back what belongs to the next row.
    ByteReader in(stream, size_t(rowBytes) * 2 + 2);
    const short result = tvkUnpackBits(in, row, rowBytes);
    // If 202 bytes were read ahead and the row took 40, this goes back 162.
    tvkStreamSeekFromCurrent(stream, -int64_t(in.left()));
    return result;
}

short PlanePackbits(_tvk_iostream_* stream, const unsigned char* row, int length, int* written)
{
    const std::unique_ptr<unsigned char[]> coded(new (std::nothrow) unsigned char[size_t(length) * 2 + 2]);
    if (!coded)
        return tvkNoMemory;
    size_t size = 0;
    for (int at = 0; at < length;) {
        int run = 1;
        while (run < 128 && at + run < length && row[at + run] == row[at])
            ++run;
        if (run > 1) {
            // A run of 3 gives -2, stored as 254. The longest, 128, gives 129, so the head 128 is
            // never written.
            coded[size++] = (unsigned char)(1 - run);
            coded[size++] = row[at];
            at += run;
            continue;
        }
        // Literals go on until two equal bytes make a run worth while.
        int count = 1;
        // For 5 6 7 7 7 this stops before the first 7, and the row becomes 1 5 6, then 254 7.
        while (count < 128 && at + count < length &&
               !(at + count + 1 < length && row[at + count] == row[at + count + 1]))
            ++count;
        coded[size++] = (unsigned char)(count - 1);
        memcpy(&coded[size], row + at, size_t(count));
        size += size_t(count);
        at += count;
    }
    fwrite(coded.get(), 1, size, stream->File);
    // Adds to the caller's sum, which must have a value before the first row.
    if (written)
        *written += int(size);
    return tvkOk;
}
