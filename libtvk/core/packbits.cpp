// PackBits, the run-length coding of many formats.
#include <algorithm>
#include <memory>
#include <new>

#include "module.h"

short PlaneUnPackbits(_tvk_iostream_* stream, unsigned char* row, int rowBytes)
{
    // Reads ahead and gives back what belongs to the next row.
    const size_t most = size_t(rowBytes) + size_t(rowBytes) / 2 + 2;
    const std::unique_ptr<unsigned char[]> coded(new (std::nothrow) unsigned char[most]);
    if (!coded)
        return tvkNoMemory;
    const size_t size = fread(coded.get(), 1, most, stream->File);
    size_t at = 0;
    int done = 0;
    while (done < rowBytes && at < size) {
        const int head = coded[at++];
        const int left = rowBytes - done;
        if (head < 128) {
            const size_t count = std::min<size_t>(size_t(head) + 1, size - at);
            memcpy(row + done, &coded[at], std::min(count, size_t(left)));
            at += count;
            done += int(std::min(count, size_t(left)));
        } else if (head > 128 && at < size) {
            const int count = std::min(257 - head, left);
            memset(row + done, coded[at++], size_t(count));
            done += count;
        }
    }
    if (at < size)
        tvkStreamSeekFromCurrent(stream, int64_t(at) - int64_t(size));
    return done < rowBytes ? tvkReadError : tvkOk;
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
            coded[size++] = (unsigned char)(1 - run);
            coded[size++] = row[at];
            at += run;
            continue;
        }
        // Literals go on until two equal bytes make a run worth while.
        int count = 1;
        while (count < 128 && at + count < length &&
               !(at + count + 1 < length && row[at + count] == row[at + count + 1]))
            ++count;
        coded[size++] = (unsigned char)(count - 1);
        memcpy(&coded[size], row + at, size_t(count));
        size += size_t(count);
        at += count;
    }
    fwrite(coded.get(), 1, size, stream->File);
    if (written)
        *written += int(size);
    return tvkOk;
}
