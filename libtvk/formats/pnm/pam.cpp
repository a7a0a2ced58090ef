// Portable arbitrary maps: a header of named values, then binary samples.
#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "libtvk/core/rows/bombs.h"
#include "libtvk/formats/pnm/pnm.h"

namespace {

// Loads a PAM picture by reading lines of key and value up to ENDHDR, checking the numbers, and
// handing the binary samples to the reader shared with PNM. Header starts out as zeros, so a
// missing size, depth or maximum fails isReadable.
struct Header {
    int width, height, depth, highest;
    bool isCmyk;
};

void readValue(const char* key, const char* value, Header* h)
{
    const struct {
        const char* key;
        int* number;
    } numbers[] = {
        {"WIDTH", &h->width}, {"HEIGHT", &h->height}, {"DEPTH", &h->depth}, {"MAXVAL", &h->highest}};
    // Text that is no number gives 0, which isReadable refuses. A repeated key overrides the
    // earlier value.
    for (const auto& row : numbers)
        if (!strcmp(key, row.key))
            *row.number = int(std::clamp(strtol(value, nullptr, 10), 0L, 1000000L));
    if (!strcmp(key, "TUPLTYPE"))
        h->isCmyk = !MyStricmp(value, "CMYK");
}

// Unknown keys, and thus comments, are ignored. False when ENDHDR is missing.
bool readHeader(ByteReader& in, Header* h)
{
    char line[256];
    while (!in.cut()) {
        size_t length = 0;
        // An overlong line is read to its end but only its first 255 characters are kept, so its
        // rest is not taken for another line.
        for (int c = in.u8(); c != '\n' && !in.cut(); c = in.u8())
            if (length + 1 < sizeof line)
                line[length++] = char(c);
        line[length] = 0;
        char key[32] = "", value[32] = "";
        sscanf(line, "%31s %31s", key, value);
        if (!strcmp(key, "ENDHDR"))
            return true;
        readValue(key, value, h);
    }
    return false;
}

bool isReadable(const Header& h)
{
    return h.width > 0 && h.height > 0 && h.depth >= 1 && h.depth <= 4 && h.highest >= 1 &&
           h.highest <= 65535;
}

void describe(const Header& h, _ld_info* info)
{
    LoadInfoInit(info);
    info->Width = h.width;
    info->Height = h.height;
    info->BitsPerPlane = int16_t(8 * h.depth);
    // Two components are described as 2 of 8 bits, not as one pixel format of 16.
    if (h.depth == 2) {
        info->BitsPerPlane = 8;
        info->ComponentsPerPixel = 2;
    }
    if (h.isCmyk && h.depth == 4) {
        info->Flags = FlagCmyk;
        info->ColorModel = ModelCmyk;
    }
    tvkSetFileDepth(h.depth, h.highest, info);
    tvkSetText(info->Description, "PAM");
}

}  // namespace

short LoadPam(_tvk_iostream_* stream, _ld_fileio* context)
{
    const size_t longestHeader = 1 << 16;
    ByteReader head(stream, longestHeader);
    Header h = {};
    if (head.u8() != 'P' || head.u8() != '7' || !readHeader(head, &h) || !isReadable(h))
        return tvkNotRecognised;

    _ld_info info;
    describe(h, &info);
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;

    const RowFeeder rows(context, info);
    // The reader may have fetched more than the header, so the file is set to the first sample.
    // The position counts from the start of the file.
    fseeko(stream->File, int64_t(head.position()), SEEK_SET);
    tvkNoteFurtherPnm(stream, context, info, h.highest);
    return tvkReadSamples(stream, context, &info, h.highest);
}

extern const FormatRows pamFormats = {
    formatRow("pam", "Portable arbitrary map", "pam").reads(refusingBombs(LoadPam)).byContent(),
};
