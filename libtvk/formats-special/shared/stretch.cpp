/*
 * Turns uncompressed rows of wide samples into 8-bit rows by hooking a conversion into
 * readStoredRows. The conversion first needs a mapping from sample to level, which it picks on the
 * first delivered row, if necessary after a separate pass over the whole file. Both passes decode
 * samples through the same SampleFormat table into doubles. The stream is shared by the two
 * passes, so its position is saved and restored around the scan.
 */
#include "libtvk/formats-special/shared/stretch.h"

#include <algorithm>

namespace {

template <class Number>
void readAs(ByteReader& in, Endian order, std::vector<double>& samples)
{
    for (double& sample : samples) {
        uint8_t bytes[sizeof(Number)] = {};
        if (const uint8_t* const stored = in.take(sizeof bytes))
            memcpy(bytes, stored, sizeof bytes);
        // The copy below takes the bytes in the order of a little-endian host, so big-endian ones
        // are reversed first.
        if (order == Endian::Big)
            std::reverse(bytes, bytes + sizeof bytes);
        Number number;
        memcpy(&number, bytes, sizeof number);
        sample = number;
    }
}

// In the order of SampleType.
const struct {
    int bytes;
    void (*read)(ByteReader&, Endian, std::vector<double>&);
} sampleTypes[] = {{1, readAs<uint8_t>},  {1, readAs<int8_t>},  {2, readAs<uint16_t>}, {2, readAs<int16_t>},
                   {4, readAs<uint32_t>}, {4, readAs<int32_t>}, {4, readAs<float>},    {8, readAs<double>}};

void scanRows(_tvk_iostream_* stream, const Raster& raster, const StoredRows& rows, SampleFormat format,
              const SampleVisitor& visit)
{
    std::vector<double> samples(size_t(tvkStoredRowBytes(raster)));
    std::vector<uint8_t> stored(samples.size() * size_t(format.bytes()));
    for (int y = 0; y < tvkStoredRowCount(raster); ++y) {
        // y runs on through all planes: with a Height of 100, row 100 is the first of the second
        // plane and seeks to offset + planeStep.
        if (y % raster.Height == 0)
            seekTo(stream, rows.offset + y / raster.Height * rows.planeStep);
        if (fread(stored.data(), 1, stored.size(), stream->File) < stored.size())
            break;
        // Skips the padding behind the samples. readMappedRows has raised rowStep to at least the
        // size of the samples, so this does not step back.
        tvkStreamSeekFromCurrent(stream, rows.rowStep - int64_t(stored.size()));
        ByteReader in(stored.data(), stored.size());
        format.read(in, samples);
        for (const double sample : samples)
            visit(sample);
    }
}

}  // namespace

int SampleFormat::bytes() const
{
    return sampleTypes[int(type)].bytes;
}

void SampleFormat::read(ByteReader& in, std::vector<double>& samples) const
{
    sampleTypes[int(type)].read(in, order, samples);
}

short readMappedRows(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, StoredRows rows,
                     SampleFormat format, const std::function<SampleLevel(const SampleScan&)>& chooseLevels)
{
    const int64_t count = tvkStoredRowBytes(raster);
    rows.rowStep = std::max(rows.rowStep, count * format.bytes());
    // Without a given step, separate planes are taken to follow each other directly.
    if (rows.planeStep == 0)
        rows.planeStep = rows.rowStep * raster.Height;
    raster.setFileDepth(8 * format.bytes());

    SampleLevel level;
    std::vector<double> samples;
    rows.change = [&](ByteReader& stored, uint8_t* row) {
        if (samples.empty()) {  // first row: the picture was accepted and pixels are requested
            samples.resize(size_t(count));
            // chooseLevels may move the stream while readStoredRows is in the middle of reading
            // from it, so the position must be put back before the next row.
            const int64_t position = ftello(stream->File);
            level = chooseLevels(
                [&](const SampleVisitor& visit) { scanRows(stream, raster, rows, format, visit); });
            seekTo(stream, position);
        }
        format.read(stored, samples);
        for (const double sample : samples)
            *row++ = level(sample);
    };
    return readStoredRows(stream, context, raster, rows);
}

short readStretchedRows(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, StoredRows rows,
                        SampleFormat format)
{
    return readMappedRows(stream, context, raster, rows, format, [](const SampleScan& scan) {
        Stretch stretch;
        scan([&](double sample) { stretch.include(sample); });
        return [stretch](double sample) { return stretch.level(sample); };
    });
}

short readShiftedRows(_tvk_iostream_* stream, _ld_fileio* context, Raster& raster, StoredRows rows,
                      Endian order, int shift)
{
    // A shift of 4 maps the 12-bit sample 4095 to 255. Bits above the eight kept are cut off, not
    // clamped.
    const auto level = [=](double sample) { return uint8_t(int(sample) >> shift); };
    return readMappedRows(stream, context, raster, rows, {SampleType::U16, order},
                          [&](const SampleScan&) { return level; });
}
