// PackBits, the run-length coding of many formats.
#include <algorithm>

#include "libtvk/core/module.h"

// A head of 2 is followed by 3 literal bytes, a head of 254 by one byte that is repeated 3 times.
// A head of 128 is passed over.
short tvkUnpackBits(ByteReader& in, unsigned char* row, int rowBytes)
{
    int done = 0;
    while (done < rowBytes && !in.cut()) {
        const int head = in.u8(), left = rowBytes - done;
        if (head < 128) {
            const int count = std::min(head + 1, left);
            in.copy(row + done, size_t(count));
            // Literals beyond the end of the row are skipped, so that reading goes on at a head
            // byte.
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
    // Reads the worst-case size of a row, then seeks back to the start of the next one.
    ByteReader in(stream, size_t(rowBytes) * 2 + 2);
    const short result = tvkUnpackBits(in, row, rowBytes);
    tvkStreamSeekFromCurrent(stream, -int64_t(in.left()));
    return result;
}

void tvkPackBits(const unsigned char* row, int length, ByteWriter& out)
{
    for (int at = 0; at < length;) {
        int run = 1;
        while (run < 128 && at + run < length && row[at + run] == row[at])
            ++run;
        if (run > 1) {
            // Three equal bytes give -2, stored as 254, which the decoder turns back into 257 -
            // 254 = 3.
            out.u8(1 - run);
            out.u8(row[at]);
            at += run;
            continue;
        }
        // Literals go on until two equal bytes make a run worth while.
        int count = 1;
        // In 1 2 3 3 the literals stop after 2, which leaves both 3s to the next run. At the end
        // of the row there is no pair to compare, so the last byte joins the literals.
        while (count < 128 && at + count < length &&
               !(at + count + 1 < length && row[at + count] == row[at + count + 1]))
            ++count;
        out.u8(count - 1);
        out.put(row + at, size_t(count));
        at += count;
    }
}

short PlanePackbits(_tvk_iostream_* stream, const unsigned char* row, int length, int* written)
{
    ByteWriter out;
    tvkPackBits(row, length, out);
    if (written)
        *written += int(out.size());
    out.writeTo(stream);
    return tvkOk;
}
