// The bitmap of an icon claims twice its height: the rows of a one-bit mask follow those of the colours.
#include "libtvk/formats/ico/reader.h"

#include <algorithm>

#include "libtvk/formats/bmp/dib.h"
#include "libtvk/formats/png/data.h"

namespace {

bool isPng(const IconImage& image)
{
    return ByteReader(image.data, image.size).accept("\x89PNG");
}

class MaskedBitmap : public Dib {
public:
    bool read(const IconImage& image)
    {
        ByteReader in(image.data, image.size);
        // The height is halved before the rows are read, so that readRows covers the colours alone
        // and `in` then stands at the mask. A height of 1 becomes 0 and is refused.
        if (!readHeader(in) || (height /= 2) == 0 || !readRows(in))
            return false;
        m_maskBytes = size_t(tvkPaddedBytes(width, 1, 4));
        m_mask = in.take(m_maskBytes * size_t(height));
        // Alpha that is 0 everywhere counts as no alpha; otherwise the whole picture would be
        // invisible. The mask decides then.
        m_hasAlpha = bits == 32 && anyPixel([&](int x, int y) { return pixelAt(x, y)[3] != 0; });
        return m_mask || bits == 32;  // some programs omit the mask when there is alpha
    }

    template <class Test>
    bool anyPixel(const Test& test) const
    {
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                if (test(x, y))
                    return true;
        return false;
    }
    bool isMasked(int x, int y) const
    {
        return m_mask && tvkGetBitAtBuffer(m_mask + size_t(y) * m_maskBytes, x);
    }
    int indexAt(int x, int y) const
    {
        // Pixels fill a byte from its highest bits. With 1 bit, x = 10 lies in byte 1 and is
        // shifted right by 8 - 1 - 2 = 5.
        return *pixelAt(x, y) >> (8 - bits - x * bits % 8) & ((1 << bits) - 1);
    }

    void copyBgra(int x, int y, uint8_t* to) const
    {
        const uint8_t* const pixel = pixelAt(x, y);
        // Stays black for an index beyond the colours of the bitmap.
        memset(to, 0, 3);
        if (bits >= 24) {
            memcpy(to, pixel, 3);
        } else if (bits == 16) {
            for (int c = 0; c < 3; ++c) {
                // Each channel has 5 bits, blue lowest. Repeating the upper bits spreads them over
                // the full range: 31 becomes 248 | 7 = 255, and 16 becomes 132.
                const int level = (pixel[0] | pixel[1] << 8) >> 5 * c & 31;
                to[c] = uint8_t(level << 3 | level >> 2);
            }
        } else if (const int index = indexAt(x, y); index < colours) {
            memcpy(to, table + 4 * index, 3);
        }
        to[3] = m_hasAlpha ? pixel[3] : isMasked(x, y) ? 0 : 255;
    }

    // A palette index that no visible pixel uses, or -1.
    int spareIndex() const
    {
        if (bits > 8)
            return -1;
        bool used[256] = {};
        // As the test returns false, the search does not stop early and visits every pixel.
        anyPixel([&](int x, int y) {
            used[indexAt(x, y)] |= !isMasked(x, y);
            return false;
        });
        // Below 8 bits, the search can go past the bitmap's own indexes: if 16 colours are all in
        // use, 16 is spare. This fits because the pixels are delivered with 8 bits.
        const bool* const spare = std::find(std::begin(used), std::end(used), false);
        return spare == std::end(used) ? -1 : int(spare - used);
    }

private:
    const uint8_t* pixelAt(int x, int y) const
    {
        return rows + size_t(y) * rowBytes() + size_t(x) * bits / 8;
    }

    const uint8_t* m_mask = nullptr;
    size_t m_maskBytes = 0;
    bool m_hasAlpha = false;
};

// Delivers palette indexes if `info` has a transparent index, else pixels with alpha.
short loadTransparent(const MaskedBitmap& icon, _ld_fileio* context, _ld_info* info)
{
    const bool isIndexed = info->TransparentIndex >= 0;
    icon.describe(info);
    info->BitsPerPlane = isIndexed ? 8 : 32;
    info->Flags = isIndexed ? 0 : uint32_t(FlagBgra);
    info->BytesPerPlane = 0;
    if (const short stop = InitializeReadBlock(context, info))
        return stop;
    const std::vector<uint8_t> palette = icon.palette();
    RowFeeder rows(context, *info);
    if (isIndexed)
        rows.setPalette(PaletteBgr, 8, palette.data());
    for (int y = 0; y < icon.height && !rows.done(); ++y)
        for (int x = 0; x < icon.width; ++x) {
            uint8_t pixel[4];
            if (isIndexed)
                pixel[0] = uint8_t(icon.isMasked(x, y) ? info->TransparentIndex : icon.indexAt(x, y));
            else
                icon.copyBgra(x, y, pixel);
            rows.put(pixel, isIndexed ? 1 : 4);
        }
    return rows.result();
}

// Ranks by pixel count, then depth. The numbers in the icon directory are often wrong, and limited to 256.
std::pair<uint64_t, int> rankOf(const IconImage& image)
{
    ByteReader in(image.data, image.size);
    if (isPng(image)) {
        // A PNG file has its width at byte 16 and its height right behind.
        const uint64_t width = in.at(16).be32(), height = in.be32();
        return {width * height, 32};
    }
    Dib dib;
    // An unreadable bitmap gets 0 pixels and depth 0, the lowest rank.
    if (!dib.readHeader(in))
        return {};
    return {uint64_t(dib.width) * uint64_t(dib.height / 2), dib.bits};
}

}  // namespace

std::vector<IconImage> tvkIconFileImages(ByteReader& file)
{
    const size_t entrySize = 16;
    const uint8_t* const start = file.at(0).data();
    if (!file.accept("\0\0\1\0"))
        return {};
    const size_t count = file.le16();
    // Checked before memory is taken for the entries that the file claims.
    if (count * entrySize > file.left())
        return {};
    std::vector<IconImage> images(count);
    for (IconImage& image : images) {
        file.skip(12);  // including the length, which some programs get wrong
        // A place beyond the end is moved to the end, which gives an image of size 0. The images
        // point into the memory of `file`, which must outlive them.
        const size_t place = std::min<size_t>(file.le32(), file.size());
        image = {start + place, file.size() - place};
    }
    return images;
}

short tvkLoadIconImage(const IconImage& image, _ld_fileio* context, const char* description)
{
    if (isPng(image)) {
        const MemoryStream png(image.data, image.size);
        return png ? LoadPngData(png, context, description) : short(tvkNoMemory);
    }
    MaskedBitmap icon;
    if (!icon.read(image))
        return tvkReadError;
    _ld_info info;
    LoadInfoInit(&info);
    tvkSetText(info.Description, description);
    if (context->Params.IcoIn32bits || icon.bits == 32)
        return loadTransparent(icon, context, &info);
    // Without masked pixels, nothing is transparent and the bitmap's own loader will do.
    if (!icon.anyPixel([&](int x, int y) { return icon.isMasked(x, y); }))
        return icon.load(context, &info);
    // With no index to spare this is -1, and the picture is loaded with alpha instead.
    info.TransparentIndex = int16_t(icon.spareIndex());
    return loadTransparent(icon, context, &info);
}

short LoadIco(_tvk_iostream_* stream, _ld_fileio* context)
{
    if (!ByteReader(stream, 4).accept("\0\0\1\0"))
        return tvkNotRecognised;
    // The places in the directory count from the start of the file.
    rewind(stream->File);
    ByteReader file(stream);
    const std::vector<IconImage> images = tvkIconFileImages(file);
    if (images.empty())
        return tvkNotRecognised;
    int& wanted = context->Params.ImageWanted;
    // The cast turns a negative number into a huge one, so that it selects the first image as
    // well.
    if (size_t(wanted) >= images.size())
        wanted = 0;
    const short result = tvkLoadIconImage(images[size_t(wanted)], context, "Windows Icon");
    context->NumberOfImages = int(images.size());
    const auto isWorse = [](const IconImage& a, const IconImage& b) { return rankOf(a) < rankOf(b); };
    // Among equal images, the first one wins.
    context->Info->BestIcon = int(std::max_element(images.begin(), images.end(), isWorse) - images.begin());
    return result;
}
