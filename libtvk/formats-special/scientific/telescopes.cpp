// The CCD cameras of amateur astronomers, and the files of the Astronomical Research Network.
#include <algorithm>

#include "libtvk/formats-special/scientific/labels.h"
#include "libtvk/formats-special/shared/stretch.h"

namespace {

struct SbigHeader {
    bool isCompressed = false;
    int width = 0, height = 0, range = 0, background = 0, version = 1;
};

bool readSbigTitle(ByteReader& head, SbigHeader& h)
{
    if (!head.accept("ST-"))
        return false;
    h.isCompressed = head.at(5).accept("Compressed Image");
    return h.isCompressed || head.accept("Image");
}

// False if the header has no "End".
bool readSbigKeys(ByteReader& head, SbigHeader& h)
{
    const std::pair<const char*, int*> fields[] = {{"Width", &h.width},
                                                   {"Height", &h.height},
                                                   {"Range", &h.range},
                                                   {"Background", &h.background},
                                                   {"Data_version", &h.version}};
    while (!head.cut()) {
        const std::string_view line = readLine(head);
        const auto [key, value] = keyAndValue(line.substr(0, line.find_first_of("\x1A\0", 0, 2)));
        if (key == "End")
            return true;
        for (const auto& [name, field] : fields)
            if (key == name)
                *field = decimalOf(value);
    }
    return false;
}

// A compressed row holds one-byte differences, unless that would not make it shorter.
void visitSbigRow(ByteReader& in, const SbigHeader& h, const SampleVisitor& visit)
{
    const size_t plainSize = 2 * size_t(h.width), size = h.isCompressed ? in.le16() : plainSize;
    const uint8_t* const bytes = in.take(size);
    ByteReader row(bytes, bytes ? size : 0);
    uint16_t sample = 0;
    for (int x = 0; x < h.width; ++x) {
        const bool isWhole = size == plainSize || x == 0 || row.accept("\x80");
        sample = isWhole ? row.le16() : uint16_t(sample + int8_t(row.u8()));
        if (row.cut())
            return in.giveUp();
        visit(sample);
    }
}

short LoadStx(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int headerSize = 2048;
    ByteReader head(stream, headerSize);
    SbigHeader h;
    if (!readSbigTitle(head, h) || !readSbigKeys(head, h) || h.width < 1 || h.height < 1)
        return tvkNotRecognised;
    if (h.version != 1)
        return tvkDecline(context, "ST-X : Bad data version !");
    const std::string description =
        "SBIG CCD ST-" + std::to_string(readDecimalField(head.at(3), 2)) + "/Standard Image";
    Raster raster(description.c_str(), h.width, h.height, 8);
    raster.setFileDepth(16);
    if (h.isCompressed) {
        raster.Compression = CompressionOther;
        tvkSetText(raster.CompressionText, "Compressed");
    }
    return readWholePicture(stream, context, raster, headerSize, [&](ByteReader& in, ByteSink& picture) {
        const SampleScan scan = [&](const SampleVisitor& visit) {
            in.seek(0);
            for (int y = 0; y < h.height && !in.cut(); ++y)
                visitSbigRow(in, h, visit);
        };
        Stretch stretch;
        if (h.range > 0) {
            stretch.include(h.background);
            stretch.include(double(h.background) + h.range);
        } else {
            scan([&](double sample) { stretch.include(sample); });
        }
        scan([&](double sample) { picture.put(stretch.level(sample)); });
        return true;
    });
}

short LoadSt4(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 22);
    SbigHeader laterCamera;  // later cameras use the same extension
    if (readSbigTitle(head, laterCamera))
        return tvkNotRecognised;
    Raster raster("SBIG ST4", 192, 165, 8);
    return readStoredRows(stream, context, raster, 0);
}

short LoadAIP(_tvk_iostream_* stream, _ld_fileio* context)
{
    Raster raster("Astronomical Image Processing", 500, 291, 8);
    raster.Origin = OriginBottom;
    return readShiftedRows(stream, context, raster, 0, Endian::Little, 8);
}

short LoadArn(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 64 << 10);
    if (!beginsWith(keyAndValue(readLine(head)).second, "T  / ARN PROVISION"))
        return tvkNotRecognised;
    int64_t record = 0, labelRecords = 0;
    int width = 0, height = 0, bits = 0;
    for (bool isInImage = false; !head.cut();) {
        const auto [key, value] = keyAndValue(readLine(head));
        if (key == "END" && bits != 0)  // an earlier one closes the FITS cards in front of the label
            break;
        if (key == "RECORD_BYTES")
            record = decimalOf(value);
        else if (key == "LABEL_RECORDS")
            labelRecords = decimalOf(value);
        else if (key == "OBJECT")
            isInImage = value == "IMAGE";
        else if (isInImage && key == "LINES")
            height = decimalOf(value);
        else if (isInImage && key == "LINE_SAMPLES")
            width = decimalOf(value);
        else if (isInImage && key == "SAMPLE_BITS")
            bits = decimalOf(value);
    }
    if (bits != 8)
        return tvkDecline(context, "ARN: Bad BitsPerSample !");
    if (record < 1 || labelRecords < 1)
        return tvkNotRecognised;

    const auto inRecords = [&](int64_t size) { return (size + record - 1) / record * record; };
    int64_t offset = labelRecords * record + inRecords(1024);
    uint8_t tables[3][256];
    for (auto& table : tables) {
        seekTo(stream, offset);
        ByteReader(stream, sizeof table).copy(table, sizeof table);
        offset += inRecords(sizeof table);
    }
    Raster raster("Astronomical Research Network", width, height, 8);
    raster.setPalette(tables, 256, PaletteRgb | PaletteSeparate);
    return readStoredRows(stream, context, raster, offset);
}

}  // namespace

extern const FormatRows telescopeFormats = {
    formatRow("stx", "SBIG CCD camera ST-X", "stx,st4,st5,st6,st7,st8")
        .signature("ST-")
        .reads(LoadStx)
        .byContent(),
    formatRow("st4", "SBIG CCD camera ST-4", "st4").weak().reads(LoadSt4),
    formatRow("aip", "Starlight Xpress SX 500x291 RAW", "").weak().reads(LoadAIP),
    formatRow("arn", "Astronomical Research Network", "arn").signature("SIMPLE").reads(LoadArn).byContent(),
};
