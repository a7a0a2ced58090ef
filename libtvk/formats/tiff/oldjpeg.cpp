// Old-style JPEG compression in TIFF. Usually the page points to a whole JPEG file. Scanning programs store
// only the tables there, or each bare table in a place of its own, and code each strip separately: such
// strips are joined, with restart markers between them.
#include <algorithm>
#include <utility>

#include "libtvk/formats/jpeg/data.h"
#include "libtvk/formats/tiff/state.h"

namespace {

typedef std::vector<uint8_t> Bytes;

enum Marker {
    Baseline = 0xC0,
    Extended = 0xC1,
    Codes = 0xC4,
    FirstRestart = 0xD0,
    LastRestart = 0xD7,
    StartOfImage = 0xD8,
    EndOfImage = 0xD9,
    StartOfScan = 0xDA,
    Quantisation = 0xDB,
    RestartInterval = 0xDD,
};

bool isRestart(int marker)
{
    return marker >= FirstRestart && marker <= LastRestart;
}

// The segments in front of the coded data.
struct Head {
    Bytes tables, frame, scan;
    int interval = 0;

    void read(ByteReader& in)
    {
        while (in.left() >= 2 && in.data()[0] == 0xFF && in.data()[1] != 0 && !isRestart(in.data()[1])) {
            const uint8_t* const start = in.data();
            const int marker = in.be16() & 0xFF;
            if (marker == StartOfImage || marker == EndOfImage)
                continue;
            const int length = in.be16();
            if (length < 4 || !in.take(size_t(length) - 2))
                return;
            if (marker == StartOfScan)
                return scan.assign(start, in.data());
            if (marker == Baseline || marker == Extended)
                frame.assign(start, in.data());
            else if (marker == RestartInterval)
                interval = start[4] << 8 | start[5];
            else
                tables.insert(tables.end(), start, in.data());
        }
    }
};

void putSegment(Bytes* out, int marker, const Bytes& data)
{
    const size_t length = data.size() + 2;
    out->insert(out->end(), {0xFF, uint8_t(marker), uint8_t(length >> 8), uint8_t(length)});
    out->insert(out->end(), data.begin(), data.end());
}

// Adds the bare tables that a tag points to. False when there are fewer than samples.
bool addTables(_tvk_iostream_* stream, const std::vector<uint32_t>& places, int marker, int kind,
               size_t samples, Bytes* tables)
{
    const size_t lengths = 16, mostCodes = 256, quantisationSize = 64;
    for (size_t i = 0; i < samples; ++i) {
        if (i >= places.size() || fseeko(stream->File, places[i], SEEK_SET))
            return false;
        ByteReader in(stream, lengths + mostCodes);
        size_t size = marker == Codes ? lengths : quantisationSize;
        for (size_t n = 0; marker == Codes && n < lengths; ++n)
            size += in.u8();  // the codes of each length
        in.seek(0);
        const uint8_t* const table = in.take(size);
        if (!table)
            return false;
        Bytes data = {uint8_t(kind << 4 | int(i))};
        data.insert(data.end(), table, table + size);
        putSegment(tables, marker, data);
    }
    return true;
}

// Makes the head from the page's own tags.
bool makeHead(_tvk_iostream_* stream, const TiffDirectory& directory, const _tiff_state& tiff, Head* head)
{
    const size_t samples = size_t(tiff.SamplesPerPixel), most = 4;
    const auto add = [&](int tag, int marker, int kind) {
        return addTables(stream, directory.numbers(tag, most), marker, kind, samples, &head->tables);
    };
    if (samples < 1 || tiff.Width > UINT16_MAX ||
        directory.number(TiffJpegProcess, TiffBaselineJpeg) != TiffBaselineJpeg ||
        !add(TiffJpegQTables, Quantisation, 0) || !add(TiffJpegDcTables, Codes, 0) ||
        !add(TiffJpegAcTables, Codes, 1))
        return false;
    const bool isSampled = tiff.Photometric == TiffYCbCr;
    Bytes frame = {8, 0, 0, uint8_t(tiff.Width >> 8), uint8_t(tiff.Width), uint8_t(samples)};
    Bytes scan = {uint8_t(samples)};
    for (size_t i = 0; i < samples; ++i) {
        // By these names the decoder leaves the colours alone, whose levels only the page knows.
        const uint8_t name = uint8_t(samples == 3 ? "RGB"[i] : i + 1);
        const int sampling = isSampled && i == 0 ? tiff.YCbCr.across << 4 | tiff.YCbCr.down : 0x11;
        frame.insert(frame.end(), {name, uint8_t(sampling), uint8_t(i)});
        scan.insert(scan.end(), {name, uint8_t(i << 4 | i)});
    }
    scan.insert(scan.end(), {0, 63, 0});
    putSegment(&head->frame, Baseline, frame);
    putSegment(&head->scan, StartOfScan, scan);
    head->interval = int(std::min(directory.number(TiffJpegRestartInterval, 0), uint32_t(UINT16_MAX)));
    return true;
}

const size_t frameHeight = 5, frameWidth = 7, frameComponents = 9, frameSampling = 11;  // offsets in SOF

int samplingOf(const Bytes& frame)
{
    return frame[frameComponents] == 1 ? 0x11 : frame[frameSampling];
}

// The number of MCUs in a row of pixels; 0 when they have no width.
int unitsInRow(const Bytes& frame, int pixels)
{
    const int across = 8 * (samplingOf(frame) >> 4);
    return across ? (pixels + across - 1) / across : 0;
}

// The number of MCUs in a strip; 0 when its height is not a whole number of them.
int unitsInStrip(const Bytes& frame, int rows)
{
    const int down = 8 * (samplingOf(frame) & 15);
    if (!down || rows % down || rows > UINT16_MAX)
        return 0;
    return unitsInRow(frame, frame[frameWidth] << 8 | frame[frameWidth + 1]) * (rows / down);
}

// Appends a strip, renumbering its restart markers to follow those of the previous strips.
void putStrip(ByteReader& strip, int* restarts, ByteWriter& out)
{
    const auto restart = [&] { out.be16(0xFF00 | (FirstRestart + (*restarts)++ % 8)); };
    bool isDue = *restarts >= 0;
    *restarts = std::max(*restarts, 0);
    while (strip.left() > 0) {
        const int byte = strip.u8(), marker = byte == 0xFF ? strip.u8() : 0;
        if (marker == EndOfImage)
            return;
        isDue |= isRestart(marker);
        if (marker)
            continue;
        if (std::exchange(isDue, false))
            restart();
        out.u8(byte);
        if (byte == 0xFF)
            out.u8(0);
    }
}

bool joinStrips(_tvk_iostream_* stream, const _tiff_state& tiff, Head& head, ByteWriter& out)
{
    const size_t strips = std::min(tiff.StripOffsets.size(), tiff.StripByteCounts.size());
    if (!strips || tiff.separatePlanes() || tiff.Height > UINT16_MAX)
        return false;
    ByteWriter coded;
    int restarts = -1;            // none in front of the first strip
    int64_t room = stream->Size;  // strips do not overlap
    for (size_t i = 0; i < strips && room > 0 && !fseeko(stream->File, tiff.StripOffsets[i], SEEK_SET); ++i) {
        ByteReader strip(stream, tiff.StripByteCounts[i]);
        room -= int64_t(strip.size());
        head.read(strip);
        putStrip(strip, &restarts, coded);
    }
    if (head.frame.size() <= frameSampling || head.scan.empty())
        return false;
    // Tiles of the picture's width are strips.
    if (tiff.TileWidth && unitsInRow(head.frame, tiff.TileWidth) != unitsInRow(head.frame, tiff.Width))
        return false;
    if (strips > 1) {
        const int units = unitsInStrip(head.frame, tiff.RowsPerStrip);
        head.interval = head.interval ? head.interval : units;
        if (!units || head.interval > UINT16_MAX || units % head.interval)
            return false;
    }
    head.frame[frameHeight] = uint8_t(tiff.Height >> 8);  // the stored one may be a strip's
    head.frame[frameHeight + 1] = uint8_t(tiff.Height);

    out.be16(0xFF00 | StartOfImage);
    for (const int word : {0xFF00 | RestartInterval, 4, head.interval})
        out.be16(word);
    for (const Bytes* const segments : {&head.tables, &head.frame, &head.scan})
        out.put(segments->data(), segments->size());
    out.put(coded.data(), coded.size());
    out.be16(0xFF00 | EndOfImage);
    return true;
}

// Reads a block of headers only. False when coded data follow, which means that it is a whole JPEG file.
bool readLoneHead(_tvk_iostream_* stream, size_t length, Head* head)
{
    const size_t padding = 8;
    ByteReader block(stream, length);
    head->read(block);
    return head->scan.empty() || block.left() < padding;
}

void convertColours(const _tiff_state& tiff, TVK_BITMAP* picture)
{
    TiffColourBlocks coding = tiff.YCbCr;
    coding.across = coding.down = 1;
    for (int y = 0; y < picture->Height; ++y)
        TiffYCbCrToRgb(tvkRow(picture, y), tvkRow(picture, y), picture->Width, coding);
}

}  // namespace

short tvkLoadOldTiffJpeg(_tvk_iostream_* stream, const TiffDirectory& directory, const _tiff_state& tiff,
                         _ld_fileio* context)
{
    const int16_t origin = tvkTiffOrigin(directory);
    const auto load = [&](_tvk_iostream_* jpeg) {
        const short result = LoadJpegData(jpeg, context, "TIFF (jpeg)", origin);
        if (origin)
            context->PictureFlags |= tvkPictureOrientationDone;
        const int x = tvkTiffDotsPerInch(directory, TiffXResolution),
                  y = tvkTiffDotsPerInch(directory, TiffYResolution);
        if (x > 0 && y > 0 && x <= INT16_MAX && y <= INT16_MAX && context->Bitmap) {
            context->Info->Xdpi = context->Bitmap->Xdpi = int16_t(x);
            context->Info->Ydpi = context->Bitmap->Ydpi = int16_t(y);
        }
        return result;
    };
    const uint32_t place = directory.number(TiffJpegInterchangeFormat, 0);
    const uint32_t length = directory.number(TiffJpegInterchangeLength, 0);
    const std::vector<uint32_t>& strips = tiff.StripOffsets;
    const bool hasOwnStrips = length > 0 && !strips.empty() && strips.back() - place >= length;
    if (fseeko(stream->File, place, SEEK_SET))
        return tvkReadError;
    Head head;
    if (place == 0) {
        if (!makeHead(stream, directory, tiff, &head))
            return tvkDecline(context, "TIFF : Bad layout !");
    } else if (!hasOwnStrips || !readLoneHead(stream, length, &head)) {
        return fseeko(stream->File, place, SEEK_SET) ? short(tvkReadError) : load(stream);
    }

    ByteWriter joined;
    if (!joinStrips(stream, tiff, head, joined))
        return tvkDecline(context, "TIFF : Bad layout !");
    const MemoryStream memory(joined.data(), joined.size());
    const short result = memory ? load(memory) : short(tvkNoMemory);
    if (place == 0 && tiff.Photometric == TiffYCbCr && context->Bitmap && context->Bitmap->Type == tvkTypeRgb)
        convertColours(tiff, context->Bitmap);
    return result;
}
