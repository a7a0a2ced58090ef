/*
 * Finds out what an X3F file contains and delivers its preview. identifyX3f checks the signature,
 * walks the directory that the file's last word points to, and notes in RAW where the sensor data,
 * preview and calibration lie and which decoder fits. The colour matrix and the trimmed size
 * follow once all sections are known. No sensor data are decoded here. x3fPreview later works from
 * the noted offsets, and each read seeks first, so nothing depends on where the stream was left.
 */
#include "libtvk/raw/foveon/x3f.h"

#include <charconv>
#include <map>
#include <memory>

#include "libtvk/core/module.h"
#include "libtvk/raw/develop/colourspace.h"
#include "libtvk/raw/foveon/calibration.h"

namespace {

const int sectionHeadBytes = 28;
// A larger picture in a format not listed here still replaces the sensor data, but leaves
// raw_decoder null.
enum ImageFormat {
    StoredPreview = 3,
    PackedIndexes = 5,
    TreeCodes = 6,
    CodedPreview = 11,
    Jpeg = 18,
    Planes = 30
};

struct Section {
    uint32_t offset, length, type;
};

ByteReader readAt(_tvk_iostream_* stream, int64_t offset, size_t size)
{
    // An offset from a damaged file is limited to the end of the file.
    fseeko(stream->File, std::min<int64_t>(offset, stream->Size), SEEK_SET);
    return ByteReader(stream, size);
}

std::vector<Section> readDirectory(_tvk_iostream_* stream)
{
    // Limits the read and the allocation when the count is damaged: 5000 is taken as 256.
    const size_t mostSections = 256;
    const uint32_t place = readAt(stream, stream->Size - 4, 4).le32();
    ByteReader in = readAt(stream, place, 12 + 12 * mostSections);
    const bool isDirectory = in.accept("SECd");
    std::vector<Section> sections(std::min<size_t>(in.at(8).le32(), mostSections));
    // Values in braces are read from left to right, as they lie in the file. The type is
    // big-endian to match be32Of.
    for (Section& section : sections)
        section = {in.le32(), in.le32(), in.be32()};
    RAW::require(isDirectory && !in.cut(), "The file's directory is missing or damaged");
    return sections;
}

// The largest picture that is not a preview is the sensor data. The preview is the longest JPEG or, without
// one, the largest other preview.
void readImageHead(_tvk_iostream_* stream, const Section& section, RAW& raw)
{
    ByteReader in = readAt(stream, section.offset, sectionHeadBytes);
    const uint32_t format = in.at(12).le32();
    // Limited before the cast, as 0xFFFFFFFF would become -1. The areas below are compared in 64
    // bits.
    const int columns = int(std::min(in.le32(), 0x10000u)), rows = int(std::min(in.le32(), 0x10000u));
    const int64_t data = int64_t(section.offset) + sectionHeadBytes;
    const bool hasJpeg = raw.preview_kind == RAW::PreviewKind::Jpeg && raw.preview_length > 0;
    if (format == StoredPreview || format == CodedPreview) {
        if (!hasJpeg && int64_t(columns) * rows > int64_t(raw.preview_width) * raw.preview_height) {
            const int rowLengthBytes = 4;  // the last field of the head
            raw.preview_kind = RAW::PreviewKind::Foveon;
            raw.preview_width = columns;
            raw.preview_height = rows;
            // Starts 4 bytes early, because foveon_thumb first reads the row length. For a section
            // of 1000 bytes the preview has 976.
            raw.preview_offset = data - rowLengthBytes;
            raw.preview_length = section.length - sectionHeadBytes + rowLengthBytes;
        }
    } else if (format == Jpeg) {
        // The first JPEG replaces another kind of preview whatever its size; after that only a
        // longer JPEG does.
        if (!hasJpeg || section.length - sectionHeadBytes > raw.preview_length) {
            raw.preview_kind = RAW::PreviewKind::Jpeg;
            raw.preview_offset = data;
            raw.preview_length = section.length - sectionHeadBytes;
        }
    } else if (int64_t(columns) * rows > int64_t(raw.width) * raw.height) {
        raw.raw_width = raw.width = columns;
        raw.raw_height = raw.height = rows;
        raw.data_offset = data;
        // Tells foveon_sd_load_raw that three indexes share a word.
        raw.decoder_flags = format == PackedIndexes;
        // Set anew for each larger picture, so the decoder belongs to the same section as the size
        // and offset.
        raw.raw_decoder = format == Planes ? &RAW::foveon_dp_load_raw : nullptr;
        if (format == PackedIndexes || format == TreeCodes)
            raw.raw_decoder = &RAW::foveon_sd_load_raw;
    }
}

// Pairs of offsets (name, value) into UTF-16 text. The properties used here are ASCII.
std::map<std::string, std::string> readProperties(_tvk_iostream_* stream, const Section& section)
{
    const size_t pairs = 24, longestText = 63;
    ByteReader in = readAt(stream, section.offset, std::min(section.length, 0x10000u));
    const size_t count = in.at(8).le32();
    const auto text = [&](size_t index) {
        const size_t place = in.at(pairs + 4 * index).le32();
        // Text positions count characters of two bytes, from the end of the pair table. With 10
        // pairs, position 5 is at byte 24 + 80 + 10 = 114.
        in.at(pairs + 8 * count + 2 * place);
        std::string letters;
        for (int letter; letters.size() < longestText && (letter = in.le16());)
            letters += letter < 0x80 ? char(letter) : '?';
        return letters;
    };
    std::map<std::string, std::string> properties;
    // The check for the end of the data also stops a damaged count. If a name occurs twice, the
    // later value stays.
    for (size_t i = 0; i < count && !in.cut(); ++i)
        properties[text(2 * i)] = text(2 * i + 1);
    return properties;
}

template <class Number>
void parse(const std::string& text, Number& number)
{
    // Without a valid number the field keeps its value. Text after the number is ignored, and the
    // decimal sign is a point in any locale.
    std::from_chars(text.data(), text.data() + text.size(), number);
}

// A copy, because [] adds an empty text for a property that is missing.
void takeShot(std::map<std::string, std::string> properties, RAW& raw)
{
    raw.make = properties["CAMMANUF"];
    raw.model = properties["CAMMODEL"];
    // "ABC XY12" by "ABC" becomes "XY12". decodeCodedRows needs this, as it reads the number
    // behind the first two letters.
    if (raw.model.rfind(raw.make + ' ', 0) == 0)
        raw.model.erase(0, raw.make.size() + 1);
    raw.model2 = properties["WB_DESC"];
    parse(properties["TIME"], raw.timestamp);
    parse(properties["ISO"], raw.iso_speed);
    parse(properties["SHUTTER"], raw.shutter);
    parse(properties["APERTURE"], raw.aperture);
    parse(properties["FLENGTH"], raw.focal_length);
}

// camera_to_rgb is set to XYZ-to-sRGB: the calibration maps to XYZ, and applies this matrix itself.
void describeColours(RAW& raw)
{
    raw.three_layer = raw.raw_colors = true;
    raw.colors = 3;
    raw.maximum = 0x7FFF;
    double transposed[3][3];
    RAW::pseudoinverse(rgb_to_xyz, transposed, 3);
    // pseudoinverse returns rows and columns exchanged, so they are swapped back.
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            raw.camera_to_rgb[i][j] = float(transposed[j][i]);
}

// Loads only the calibration, so that querying a file's properties does not read the whole file.
std::optional<RAW::Size> trimmedSize(_tvk_iostream_* stream, const RAW& raw)
{
    if (raw.raw_decoder != &RAW::foveon_sd_load_raw || fseeko(stream->File, raw.maker_data_offset, SEEK_SET))
        return {};
    // A RAW of its own, so that reading the calibration leaves the identified one untouched.
    const auto section = std::make_unique<RAW>(raw.load_context);
    section->width = raw.width;
    section->height = raw.height;
    section->maker_data_length = raw.maker_data_length;
    // The offset lies 8 bytes into the section but the length leaves out the whole head, so the
    // head is added to reach the end.
    section->input.emplace(stream, size_t(raw.maker_data_length) + sectionHeadBytes);
    try {
        return readFoveonPictureSize(*section);
    } catch (const RawDamage&) {
        return {};  // reported later, when developing
    }
}

}  // namespace

bool identifyX3f(_tvk_iostream_* stream, RAW& raw)
{
    ByteReader head = readAt(stream, 0, 40);
    if (!head.accept("FOVb"))
        return false;
    const uint32_t degrees = head.at(36).le32();
    // 270 degrees is 5 here, where the Exif tag would have 8. Other angles count as upright.
    raw.orientation = degrees == 90 ? 6 : degrees == 180 ? 3 : degrees == 270 ? 5 : 0;
    for (const Section& section : readDirectory(stream)) {
        // The head is subtracted from unsigned lengths: 20 - 28 would wrap to about 4 billion.
        if (section.length < sectionHeadBytes)
            continue;
        if (section.type == be32Of("IMAG") || section.type == be32Of("IMA2")) {
            readImageHead(stream, section, raw);
        } else if (section.type == be32Of("CAMF")) {
            raw.maker_data_offset = int64_t(section.offset) + 8;
            raw.maker_data_length = section.length - sectionHeadBytes;
        } else if (section.type == be32Of("PROP")) {
            takeShot(readProperties(stream, section), raw);
        }
    }
    describeColours(raw);
    // After the loop, since it needs the decoder, the size and the calibration's place, and
    // sections may come in any order.
    raw.trimmed_size = trimmedSize(stream, raw);
    return true;
}

RawPreview x3fPreview(_tvk_iostream_* stream, const RAW& raw)
{
    if (raw.preview_length == 0 || fseeko(stream->File, raw.preview_offset, SEEK_SET))
        return {};
    if (raw.preview_kind == RAW::PreviewKind::Jpeg) {
        const ByteReader jpeg(stream, raw.preview_length);
        return {{jpeg.data(), jpeg.data() + jpeg.left()}, true, {}};
    }
    const auto section = std::make_unique<RAW>(raw.load_context);
    section->preview_width = raw.preview_width;
    section->preview_height = raw.preview_height;
    // Holds just the preview, so foveon_thumb checks the dimensions against the preview's own
    // bytes.
    section->input.emplace(stream, raw.preview_length);
    try {
        return {section->foveon_thumb(), false, {raw.preview_width, raw.preview_height, 3, nullptr, {}}};
    } catch (const RawDamage&) {
        return {};  // the sensor data may still be intact
    }
}
