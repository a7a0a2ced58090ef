/*
 * Opens the channels of a merged picture or a layer and delivers their rows to the loading
 * context. Opening finds where each channel's rows lie and how they are coded, and appends a row
 * reader to the page; the order of these channels decides which plane each one becomes. The page
 * is then described to the context, and its rows are read, reduced to at most 8 bits a sample and
 * passed on plane by plane. Channels must be opened before the page is cropped, because the tables
 * of row sizes are read for the page's height.
 */
#include "libtvk/formats/psd/pages.h"

#include <algorithm>
#include <numeric>

namespace {

// The values are those stored in the file, so they can't be renumbered.
enum Coding { Raw = 0, PackBits = 1 };

short readCoding(_tvk_iostream_* stream, _ld_fileio* context, int* coding)
{
    ByteReader head(stream, 2);
    *coding = head.be16();
    // A file that ends here is a read error, so this is tested before the value is judged.
    if (head.cut())
        return tvkReadError;
    return *coding > PackBits ? tvkDecline(context, "PSD: Invalid Compression !") : short(tvkOk);
}

// Reads one channel's table, an entry per row, and leaves the stream right behind it: at the rows
// of a layer's channel, or at the next table of the merged picture.
bool readRowSizes(_tvk_iostream_* stream, bool large, int rows, std::vector<uint32_t>* sizes)
{
    ByteReader in(stream, size_t(rows) * (large ? 4 : 2));
    sizes->clear();
    for (int i = 0; i < rows && !in.cut(); ++i)
        sizes->push_back(large ? in.be32() : in.be16());
    return !in.cut();
}

short openChannel(_tvk_iostream_* stream, _ld_fileio* context, bool large, int64_t place, PsdPage* page)
{
    fseeko(stream->File, place, SEEK_SET);
    int coding;
    if (const short failure = readCoding(stream, context, &coding))
        return failure;
    if (coding == Raw) {
        // The rows start after the two bytes of the coding.
        page->channels.push_back(PsdRows(stream, place + 2, page->storedBytes));
        return tvkOk;
    }
    std::vector<uint32_t> sizes;
    if (!readRowSizes(stream, large, page->height, &sizes))
        return tvkReadError;
    const int64_t rows = ftello(stream->File);
    page->channels.push_back(PsdRows(stream, rows, page->storedBytes, std::move(sizes)));
    return tvkOk;
}

// Undoes the blending with white, in place. The planes must follow each other without gaps, alpha
// last. With alpha 128, a level of 191 becomes 255 - 64 * 255 / 128 = 128. The limit of 255
// catches levels too dark for their alpha, which become 0; where alpha is 0 the colour can't be
// recovered and stays.
void unmixWhite(unsigned char* planes, int colours, int width)
{
    const unsigned char* const alpha = planes + colours * ptrdiff_t(width);
    for (int c = 0; c < colours; ++c, planes += width)
        for (int x = 0; x < width; ++x)
            if (alpha[x])
                planes[x] = (unsigned char)(255 - std::min(255, (255 - planes[x]) * 255 / alpha[x]));
}

short readRows(_ld_fileio* context, const PsdDocument& document, const PsdPage& page, const _ld_info& info)
{
    RowFeeder rows(context, info);
    if (document.hasPalette)
        rows.setPalette(PaletteRgb | PaletteSeparate, 8, document.palette);
    else if (document.depth == 1)
        rows.setPalette(PaletteInvertBits, 0, nullptr);
    const std::vector<int> planes = page.planes();
    PsdPageRows stored(page);
    bool complete = true;
    while (!rows.done()) {
        // A missing row doesn't end the loop: it is delivered as zeros, and the error is reported
        // at the end unless the feeder has a result of its own.
        complete &= stored.read();
        if (page.onWhite)
            unmixWhite(stored.channel(0), document.colours(), page.width);
        for (const int plane : planes)
            rows.put(stored.channel(size_t(plane)) + page.firstColumn, size_t(info.BytesPerPlane));
    }
    return complete || rows.result() ? rows.result() : short(tvkReadError);
}

}  // namespace

PsdPage::PsdPage(const PsdDocument& document, int width, int height)
    : width(width),
      height(height),
      storedBytes(tvkPaddedBytes(width, document.depth, 1)),
      rowBytes(document.depth == 16 ? width : storedBytes)
{
}

std::vector<int> PsdPage::planes() const
{
    // Grey is repeated for red, green and blue, so two channels in the file become four planes.
    if (channels.size() == 2)
        return {0, 0, 0, 1};
    std::vector<int> all(channels.size());
    std::iota(all.begin(), all.end(), 0);
    return all;
}

void PsdPage::crop(int left, int top, int partWidth, int partHeight)
{
    // Only rows are skipped here. Columns are cut when a row is delivered, since a row has to be
    // decoded whole; storedBytes and rowBytes therefore keep their values.
    for (PsdRows& rows : channels)
        rows.skip(top);
    firstColumn += left;
    width = partWidth;
    height = partHeight;
}

// Works on copies of the page's channels, so a page can be examined first and still be read from
// its first row afterwards. The buffer m_stored stays empty unless samples have to be reduced.
PsdPageRows::PsdPageRows(const PsdPage& page)
    : m_channels(page.channels),
      m_rowBytes(size_t(page.rowBytes)),
      m_stored(page.storedBytes > page.rowBytes ? size_t(page.storedBytes) : 0),
      m_row(m_channels.size() * m_rowBytes)
{
}

bool PsdPageRows::read()
{
    bool complete = true;
    for (size_t c = 0; c < m_channels.size(); ++c)
        if (!readChannel(m_channels[c], channel(c))) {
            memset(channel(c), 0, m_rowBytes);
            complete = false;
        }
    return complete;
}

bool PsdPageRows::readChannel(PsdRows& rows, unsigned char* row)
{
    if (m_stored.empty())
        return rows.read(row);
    if (!rows.read(m_stored.data()))
        return false;
    // Samples are stored with the high byte first, and only that is kept: 0x80FF becomes 0x80.
    for (size_t x = 0; x < m_rowBytes; ++x)
        row[x] = m_stored[2 * x];
    return true;
}

short tvkOpenPsdMerged(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document, int channels,
                       PsdPage* page)
{
    fseeko(stream->File, document.mergedPlace, SEEK_SET);
    int coding;
    if (const short failure = readCoding(stream, context, &coding))
        return failure;
    int64_t place = ftello(stream->File);
    if (coding == Raw) {
        for (int i = 0; i < channels; ++i, place += int64_t(page->storedBytes) * page->height)
            page->channels.push_back(PsdRows(stream, place, page->storedBytes));
        return tvkOk;
    }
    // One coding holds for the whole picture, and the tables of all channels precede the first
    // row. Even if 3 of 4 channels are opened, 100 rows with entries of 2 bytes put the rows 800
    // bytes further on.
    place += int64_t(document.channels) * page->height * (document.large ? 4 : 2);
    for (int i = 0; i < channels; ++i) {
        std::vector<uint32_t> sizes;
        if (!readRowSizes(stream, document.large, page->height, &sizes))
            return tvkReadError;
        // Summed in 64 bits, as the total may exceed a single entry's range. It has to be taken
        // before the sizes are moved away.
        const int64_t size = std::accumulate(sizes.begin(), sizes.end(), int64_t(0));
        page->channels.push_back(PsdRows(stream, place, page->storedBytes, std::move(sizes)));
        place += size;
    }
    return tvkOk;
}

// Channels are appended in the order of `wanted`, not that of the file. Each one's place is the
// layer's plus the sizes of those stored before it. Missing transparency leaves the page a channel
// shorter; any other missing channel makes the layer corrupt.
short tvkOpenPsdChannels(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document,
                         const PsdLayer& layer, const std::vector<int>& wanted, PsdPage* page)
{
    for (const int id : wanted) {
        int64_t place = layer.place;
        auto channel = layer.channels.begin();
        for (; channel != layer.channels.end() && channel->id != id; ++channel)
            place += channel->size;
        if (channel == layer.channels.end() && id == PsdTransparency)
            continue;
        if (channel == layer.channels.end())
            return tvkCorrupt;
        if (const short failure = openChannel(stream, context, document.large, place, page))
            return failure;
    }
    return tvkOk;
}

// Layers store their transparency first, and masks among the colours.
short tvkOpenPsdLayer(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document,
                      const PsdLayer& layer, PsdPage* page)
{
    std::vector<int> wanted;
    for (int i = 0; i < document.colours(); ++i)
        wanted.push_back(i);
    // Transparency goes last, where planes() expects alpha. CMYK and indexed layers are opened
    // without it.
    if (document.mode != PsdCmyk && document.mode != PsdIndexed)
        wanted.push_back(PsdTransparency);
    return tvkOpenPsdChannels(stream, context, document, layer, wanted, page);
}

void tvkDescribePsdPage(const PsdDocument& document, const PsdPage& page, _ld_info* info)
{
    LoadInfoInit(info);
    info->Width = page.width;
    info->Height = page.height;
    info->NumberOfPlanes = int16_t(page.planes().size());
    info->BitsPerPlane = int16_t(std::min(document.depth, 8));
    // Below 8 bits several pixels share a byte, so the packed row counts; otherwise a pixel takes
    // one byte, and the width is right even after cropping.
    info->BytesPerPlane = document.depth < 8 ? page.rowBytes : page.width;
    info->Xdpi = document.xDpi;
    info->Ydpi = document.yDpi;
    if (document.mode == PsdCmyk) {
        info->Flags = FlagInvertedCmyk;
        info->ColorModel = ModelCmyk;
    } else if (document.mode == PsdLab) {
        info->Flags = FlagLabPhotoshop;
        info->ColorModel = ModelLab;
    }
    if (document.mode == PsdIndexed && document.transparentIndex < 256)
        info->TransparentIndex = int16_t(document.transparentIndex);
    info->FileWidth = page.width;
    info->FileHeight = page.height;
    info->FileBytesPerPlane = page.storedBytes;
    info->FileBitsPerPlane = document.depth;
    info->FileNumberOfPlanes = int(page.channels.size());
    info->Compression = CompressionRle;
    tvkSetText(info->Description, "Adobe Photoshop Document");
}

short tvkReadPsdPage(_ld_fileio* context, const PsdDocument& document, const PsdPage& page)
{
    _ld_info info;
    tvkDescribePsdPage(document, page, &info);
    // Any result but 0 ends the loading before a row is read.
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    return readRows(context, document, page, info);
}

short tvkReadPsdLayer(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document,
                      const PsdLayer& layer)
{
    PsdPage page(document, layer.width, layer.height);
    const short result = tvkOpenPsdLayer(stream, context, document, layer, &page);
    // If opening fails, the context is never told of a picture.
    return result ? result : tvkReadPsdPage(context, document, page);
}
