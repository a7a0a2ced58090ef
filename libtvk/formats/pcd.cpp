// Kodak Photo CD: the three resolutions that are stored without compression. Each pair of rows shares its
// chroma samples, which have half the width.
#include <algorithm>

#include "libtvk/core/module.h"

namespace {

struct Resolution {
    int width, height;
    size_t place;
};
const Resolution resolutions[] = {{192, 128, 0x2000}, {384, 256, 0xB800}, {768, 512, 0x30000}};

const size_t headerSize = 3840;
// The two lowest bits of this byte count the quarter turns to the left that make the picture upright.
const size_t turnsPlace = 0xE02;
const int16_t origins[] = {0, OriginColumns | OriginBottom, OriginBottom | OriginRight,
                           OriginColumns | OriginRight};

bool isPhotoCd(const ByteReader& head)
{
    return head.size() == headerSize &&
           (!memcmp(head.data(), "PCD_OPA", 7) || !memcmp(head.data() + 2048, "PCD", 3));
}

unsigned char levelOf(double value)
{
    return (unsigned char)std::clamp(value, 0.0, 255.0);
}

void convertRow(const uint8_t* luma, const uint8_t* colours, int width, unsigned char* row)
{
    for (int x = 0; x < width; ++x, row += 3) {
        const double y = 1.407488 * luma[x];
        const int a = colours[x / 2] - 156, b = colours[width / 2 + x / 2] - 137;
        row[0] = levelOf(y + 1.3230336 * b);
        row[1] = levelOf(y - 0.3954176 * a - 0.67392 * b);
        row[2] = levelOf(y + 2.0360448 * a);
    }
}

}  // namespace

short LoadPcd(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, headerSize);
    if (!isPhotoCd(head))
        return tvkNotRecognised;

    const Resolution& base = resolutions[2];
    const Resolution& wanted = resolutions[std::min<int>(context->Params.PcdBase, 2)];
    // The higher resolutions, up to 3072 x 2048, follow the base picture and its sector padding.
    const size_t padding = 1 << 14, baseEnd = base.place + size_t(base.width) * 3 / 2 * base.height;
    if (&wanted != &base || stream->Size > int64_t(baseEnd + padding))
        context->PictureFlags |= tvkPictureHoldsMore;
    _ld_info info;
    LoadInfoInit(&info);
    info.Origin = origins[head.data()[turnsPlace] & 3];
    info.Width = wanted.width;
    info.Height = wanted.height;
    info.BitsPerPlane = 24;
    info.FileWidth = base.width;
    info.FileHeight = base.height;
    info.FileNumberOfPlanes = 3;
    info.FileBytesPerPlane = 3 * base.width;
    tvkSetText(info.Description, "Kodak Photo CD");
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;

    RowFeeder rows(context, info);
    fseeko(stream->File, int64_t(wanted.place), SEEK_SET);
    const size_t width = size_t(wanted.width);
    ByteReader in(stream, width * 3 / 2 * wanted.height);
    std::vector<unsigned char> row(3 * width);
    while (const uint8_t* pair = rows.done() ? nullptr : in.take(3 * width))
        for (const uint8_t* luma : {pair, pair + width}) {
            convertRow(luma, pair + 2 * width, wanted.width, row.data());
            rows.put(row.data(), row.size());
        }
    return rows.result();
}

extern const FormatRows pcdFormats = {
    formatRow("pcd", "Kodak Photo CD", "pcd").reads(LoadPcd).byContent(),
};
