/*
 * Builds DNG files in memory from a computed sensor picture, loads them through the library and
 * measures how far two results differ. photograph() fills a Sensor, and Dng::file() writes a
 * header with the directories and then the sensor values or the given JPEG data. RawLoad puts such
 * bytes in a MemoryFile and loads them with fixed settings that the caller's options may change.
 * It starts and leaves the library itself, so code that calls the library outside it needs its own
 * start and exit.
 */
#include "tests/raw/made.h"

#include <cmath>

#include "libtvk/api/formats.h"
#include "libtvk/api/library.h"
#include "tests/support/damage.h"

// Colour codes of the cells, row by row: 0 red, 1 green, 2 blue, 3 cyan, 4 magenta, 5 yellow. Each
// pattern must be square, as sideOf() finds its side from the size alone.
const std::vector<uint32_t> bayerPattern = {0, 1, 1, 2}, fourColourPattern = {1, 4, 5, 3};
const std::vector<uint32_t> xtransPattern = {1, 1, 0, 1, 1, 2, 1, 1, 2, 1, 1, 0, 2, 0, 1, 0, 2, 1,
                                             1, 1, 2, 1, 1, 0, 1, 1, 0, 1, 1, 2, 0, 2, 1, 2, 0, 1};

namespace {

enum DngTag {
    PatternSize = 33421,
    PatternColours = 33422,
    PlaneColours = 50710,
    ColourMatrix = 50721,
    AsShotNeutral = 50728,
};

// 4 cells give 2 and 36 give 6. An empty pattern gives 0, which callers take to mean no mosaic.
uint32_t sideOf(const std::vector<uint32_t>& pattern)
{
    return uint32_t(std::sqrt(pattern.size()));
}

Field fractions(int tag, Type type, const std::vector<int>& hundredths)
{
    std::vector<uint32_t> numbers;
    for (const int value : hundredths)
        numbers.insert(numbers.end(), {uint32_t(value), 100});
    return {tag, type, numbers};
}

std::vector<Field> shotFields(TiffFile& tiff, const Dng& dng)
{
    // The two directories are added first because the fields below need their places in the file.
    const uint32_t photo = tiff.addDirectory({{33434, Rational, {1, 250}},
                                              {34855, Short, {400}},
                                              {36867, dngDate},
                                              {37500, "secrets of the maker", Undefined}});
    const uint32_t gps = tiff.addDirectory(
        {{1, "S"}, {2, Rational, {33, 1, 30, 1, 0, 1}}, {3, "E"}, {4, Rational, {151, 1, 15, 1, 0, 1}}});
    std::vector<Field> fields = {{TiffMake, dngMake},
                                 {272, "Box"},
                                 {274, Short, {uint32_t(dng.orientation)}},
                                 {700, "<x:xmpmeta/>", Undefined},
                                 {33432, "All mine"},
                                 {33723, Bytes("\x1C\2\5\0\3Sun", 8), Undefined},
                                 {34665, Long, {photo}},
                                 {34853, Long, {gps}},
                                 {TiffDngVersion, Byte, {1, 4, 0, 0}}};
    // Four colours need a matrix of 4 x 3 numbers, three colours one of 3 x 3. Monochrome data
    // match neither branch and get no colour fields.
    if (dng.sensor.pattern == fourColourPattern) {
        fields.push_back(
            fractions(ColourMatrix, SignedRational, {-50, 120, 20, 30, 40, 50, -40, 110, 50, 10, 90, 0}));
    } else if (!dng.sensor.pattern.empty() || dng.sensor.samples == 3) {
        fields.push_back(fractions(ColourMatrix, SignedRational, {73, -14, -5, -80, 155, 28, -14, 19, 80}));
        fields.push_back(fractions(AsShotNeutral, Rational, {55, 100, 70}));
    }
    return fields;
}

std::vector<Bytes> plainData(const TiffFile& tiff, const Sensor& sensor)
{
    Bytes bytes(2 * sensor.values.size(), '\0');
    // The first byte of a two-byte 1 is 1 in little-endian order and 0 in big-endian, which is
    // just the position of the high byte. 0x0ABC is thus stored as BC 0A or 0A BC.
    const int high = tiff.number(1, 2)[0];
    for (size_t i = 0; i < sensor.values.size(); ++i) {
        bytes[2 * i + high] = char(sensor.values[i] >> 8);
        bytes[2 * i + 1 - high] = char(sensor.values[i]);
    }
    return {bytes};
}

std::vector<Field> sensorFields(const Dng& dng, const std::vector<Bytes>& blocks, uint32_t place)
{
    const Sensor& sensor = dng.sensor;
    // The value 34892 occurs twice with different meanings: here as a photometric interpretation,
    // and below as a compression.
    const uint32_t mosaic = 32803, linear = 34892, side = sideOf(sensor.pattern);
    const int lossyJpeg = 34892, lossless = dng.jpegTiles.empty() ? TiffUncompressed : TiffJpeg;
    std::vector<Field> fields = fieldsOf(
        {uint32_t(sensor.width), uint32_t(sensor.height), dng.isLossy ? 8u : 16u, uint32_t(sensor.samples),
         side ? mosaic : linear, uint32_t(dng.isLossy ? lossyJpeg : lossless)},
        dng.fields);
    fields.push_back({TiffNewSubfileType, Long, {0}});
    // 4095 is the top of the 12-bit values. Lossy files have 8 bits, and their white is 255 unless
    // the caller's fields say otherwise.
    if (!dng.isLossy)
        fields.push_back({TiffWhiteLevel, Long, std::vector<uint32_t>(sensor.samples, 4095)});
    if (side)
        fields.insert(fields.end(),
                      {{PatternSize, Short, {side, side}}, {PatternColours, Byte, sensor.pattern}});
    if (sensor.pattern == fourColourPattern)
        fields.push_back({PlaneColours, Byte, {1, 3, 4, 5}});
    std::vector<uint32_t> places, sizes;
    // The blocks follow each other without gaps, in the order file() appends them. From place
    // 1000, sizes of 300 and 200 give the places 1000 and 1300.
    for (const Bytes& block : blocks) {
        places.push_back(place);
        sizes.push_back(uint32_t(block.size()));
        place += sizes.back();
    }
    const uint32_t tile = uint32_t(dng.tileSide);
    if (tile)
        fields.insert(fields.end(),
                      {{322, Long, {tile}}, {323, Long, {tile}}, {324, Long, places}, {325, Long, sizes}});
    else
        fields.insert(fields.end(), {{TiffStripOffsets, Long, places}, {TiffStripByteCounts, Long, sizes}});
    return fields;
}

Bytes header(const Dng& dng, const std::vector<Bytes>& blocks, uint32_t dataPlace)
{
    TiffFile tiff(dng.bigEndian);
    std::vector<Field> first = shotFields(tiff, dng), sensor = sensorFields(dng, blocks, dataPlace);
    // Without a preview, the first directory describes the sensor itself. With one, it describes
    // the preview and points to the sensor's directory.
    if (dng.preview.empty()) {
        first.insert(first.end(), sensor.begin(), sensor.end());
        return tiff.with(first);
    }
    // JPEG files start with 0xFF, so a preview of plain pixels must start with another value.
    const bool isJpeg = dng.preview[0] == '\xFF';
    first.insert(first.end(), {{TiffNewSubfileType, Long, {TiffReducedPicture}},
                               {TiffSubDirectories, Long, {tiff.addDirectory(sensor)}},
                               {TiffStripOffsets, Long, {tiff.add(dng.preview)}},
                               {TiffStripByteCounts, Long, {uint32_t(dng.preview.size())}}});
    return tiff.with(fieldsOf({uint32_t(dng.previewWidth), uint32_t(dng.previewHeight), 8, 3,
                               isJpeg ? TiffYCbCr : TiffRgb, isJpeg ? 7u : 1u},
                              first));
}

}  // namespace

Sensor photograph(int width, int height, const std::vector<uint32_t>& pattern, int samples)
{
    Sensor sensor = {width, height, samples, pattern,
                     std::vector<uint16_t>(size_t(width) * height * samples)};
    const int side = int(sideOf(pattern));
    // The fixed seed makes equal arguments give equal pixels, which lets tests compare separate
    // loads.
    uint32_t noise = 1;
    uint16_t* value = sensor.values.data();
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            // The lamp is brightest a quarter across and a third down, where it exceeds 4095 and
            // is clipped. It fades to nothing at a distance of a fifth of the height, 24 pixels
            // for a height of 120.
            const int fromLamp = abs(x - width / 4) + abs(y - height / 3),
                      lamp = std::max(0, 6000 - 30000 * fromLamp / height);
            const int stripes = (x * x + 2 * y * y) / 700 % 2 * 500;
            for (int sample = 0; sample < samples; ++sample) {
                const int colour = side ? int(pattern[y % side * side + x % side]) : sample;
                // The remainder treats codes 3, 4 and 5 like 0, 1 and 2. The first kind grows to
                // the right, the last downwards.
                const int wash = colour % 3 == 0 ? 900 * x / width : colour % 3 == 1 ? 700 : 900 * y / height;
                // The unsigned product wraps around by design, and the top five bits add 0 to 31
                // to the value.
                noise = noise * 1664525 + 1013904223;
                *value++ = uint16_t(std::min(
                    (200 + wash + stripes + lamp) * (colour == 1 ? 10 : 7) / 10 + int(noise >> 27), 4095));
            }
        }
    }
    return sensor;
}

Bytes Dng::file() const
{
    const std::vector<Bytes> blocks = jpegTiles.empty() ? plainData(TiffFile(bigEndian), sensor) : jpegTiles;
    // The inner header only measures the length, with 0 as a placeholder. The places are Long
    // fields of fixed size, so the real one has the same length and the data start right behind
    // it.
    Bytes bytes = header(*this, blocks, uint32_t(header(*this, blocks, 0).size()));
    for (const Bytes& block : blocks)
        bytes += block;
    return bytes;
}

RawLoad::RawLoad(const Bytes& file, const Options& options)
{
    tvkInitLibraryEx(false);
    tvkSetOmpMaxThread(std::min(tvkGetOmpMaxThread(), 2));  // LibRaw's threads wait by spinning
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("dng"));
    params.Flags = tvkLoadMetadata | tvkLoadDamaged;
    params.CRAWHighResolution = params.CameraRawAutomaticBalance = params.CameraRawUseColorMatrix =
        params.CameraRawSrgb = 1;
    params.CameraRawCameraBalance = 0;
    params.CameraRawBrightness = 1;
    // The options run after all the settings above, so they can replace any of them.
    if (options)
        options(params);
    // The MemoryFile lasts until the end of this statement, so its path stays valid throughout the
    // load.
    result = tvkLoad(MemoryFile(file).path().c_str(), &picture, &params, &info);
    if (isWhole())
        keepAsSeed(file, info.Format);
    tvkExitLibrary();
}

double meanDifference(const TVK_BITMAP& one, const TVK_BITMAP& other)
{
    if (!one.Data || one.Width != other.Width || one.Height != other.Height || one.Type != other.Type)
        return 1000;
    const int rowBytes = one.Width * one.BytePerPixel;
    int64_t sum = 0;
    for (int y = 0; y < one.Height; ++y) {
        // Rows are fetched one at a time and only rowBytes of each are compared, so padding at
        // their ends doesn't count.
        const unsigned char *a = tvkRow(&one, y), *b = tvkRow(&other, y);
        for (int i = 0; i < rowBytes; ++i)
            sum += abs(a[i] - b[i]);
    }
    return double(sum) / rowBytes / one.Height;
}
