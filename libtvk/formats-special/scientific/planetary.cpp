// Space probe pictures with a keyword label as their header: VICAR and the Planetary Data System. Only the
// first band is read.
#include <algorithm>
#include <map>

#include "libtvk/formats-special/scientific/labels.h"
#include "libtvk/formats-special/shared/raster.h"

namespace {

// Limits how much is read for a label, whatever length the file claims.
const int longestLabel = 1 << 20;

// Keys and values are views into the label text, so the reader that holds it must outlive the
// label. A repeated key replaces the earlier value.
class Label {
public:
    void set(std::string_view key, std::string_view value) { m_values[key] = value; }
    bool isEmpty() const { return m_values.empty(); }
    // The fallback serves for a missing key only; a key with an empty value returns the empty
    // value.
    std::string_view text(std::string_view key, std::string_view otherwise = {}) const
    {
        const auto found = m_values.find(key);
        return found == m_values.end() ? otherwise : found->second;
    }
    // Never negative, and small enough to be multiplied with two others.
    int64_t count(std::string_view key, std::string_view otherKey = {}) const
    {
        // Three factors of at most 2^20 give 2^60, which fits 64 bits. The second key is tried
        // only when the first is missing.
        return std::clamp(decimalOf(text(key, text(otherKey))), 0, 1 << 20);
    }

private:
    std::map<std::string_view, std::string_view> m_values;
};

// Removes one KEY=value pair from the start of the text. A quoted value may contain blanks.
bool VicarNextPair(std::string_view& text, std::string_view& key, std::string_view& value)
{
    text = trimmed(text);
    // A blank before the equals sign, or no equals sign at all, ends the label.
    const size_t equals = text.find_first_of("= ");
    if (equals == text.npos || text[equals] != '=')
        return false;
    key = text.substr(0, equals);
    text = trimmed(text.substr(equals + 1));
    // The search for the ending blank starts at the closing quote, so 'A B' stays whole and keeps
    // its quotes. Without a closing quote the value is the rest of the text.
    const size_t last = beginsWith(text, "'") ? text.find('\'', 1) : 0;
    value = text.substr(0, text.find(' ', last));
    text.remove_prefix(value.size());
    return true;
}

// Stops at the history and property sections, which may repeat the picture's keywords.
Label readVicarLabel(std::string_view text)
{
    Label label;
    text = text.substr(0, text.find('\0'));
    // The pair is taken off the text before its key is tested, so the loop moves on with each
    // round.
    for (std::string_view key, value; VicarNextPair(text, key, value) && key != "PROPERTY" && key != "TASK";)
        label.set(key, value);
    return label;
}

short LoadVicar(_tvk_iostream_* stream, _ld_fileio* context)
{
    // The first pair in the file gives the label's length, which must be known before the whole
    // label can be read.
    const int labelSize = decimalOf(keyAndValue(textOf(ByteReader(stream, 40))).second);
    seekTo(stream, 0);
    // Has to stay alive as long as the label, whose entries point into it.
    const ByteReader head(stream, size_t(std::clamp(labelSize, 0, longestLabel)));
    const Label label = readVicarLabel(textOf(head));
    // Text values keep their quotes, so the comparisons include them. A label without the keyword
    // counts as plain bytes.
    if (label.text("FORMAT", "'BYTE'") != "'BYTE'")
        return tvkDecline(context, "VICAR : Bad data type !");
    if (label.text("COMPRESS", "'NONE'") != "'NONE'")
        return tvkDecline(context, "VICAR : Compressed images are not supported !");

    Raster raster("Video Image Communication And Retrieval", label.count("NS", "RECORD_BYTES"),
                  label.count("NL", "LINES"), 8);
    const int64_t prefix = label.count("NBB"), bands = std::max<int64_t>(label.count("NB"), 1);
    // The binary header, counted in records, lies between the label and the pixels.
    const int64_t record = label.count("RECSIZE"), offset = labelSize + label.count("NLB") * record;
    if (bands > 1)
        context->PictureFlags |= tvkPictureHoldsMore;
    if (label.text("ORG") != "'BIP'") {
        // By line, the records of all bands alternate: 3 bands with records of 512 bytes put the
        // rows of the first band 1536 bytes apart. In other orders its rows follow one another.
        // The maximum covers a record size that is missing or too small.
        const int64_t recordsPerRow = label.text("ORG") == "'BIL'" ? bands : 1;
        return readStoredRows(stream, context, raster,
                              {offset + prefix, std::max(record, prefix + raster.Width) * recordsPerRow});
    }
    // In BIP order a record should be one pixel, but some programs make it a whole row.
    const bool isRow = record >= prefix + raster.Width * bands;
    // With 3 bands, 100 pixels and no prefix, a record of 300 bytes is a row and pixels are 3
    // apart. A record of 4 is a single pixel, so they are 4 apart.
    const int64_t pixelStep = isRow ? bands : std::max(record, prefix + bands);
    // Adds the prefix itself, which is why the offset given below leaves it out.
    const auto firstBand = [&](ByteReader& stored, uint8_t* row) {
        for (int x = 0; x < raster.Width; ++x)
            row[x] = stored.at(size_t(prefix + x * pixelStep)).u8();
    };
    return readStoredRows(stream, context, raster,
                          {offset, isRow ? record : pixelStep * raster.Width, firstBand});
}

// False if the label has no END.
bool readPdsLabel(ByteReader& in, Label& file, Label& image)
{
    // Zero means outside the image object. Keywords go to the image label only directly inside
    // that object; those of objects nested in it go to the file label.
    int depth = 0, imageDepth = 0;
    bool isInText = false;
    while (!in.cut()) {
        const std::string_view line = readLine(in);
        const auto [key, value] = keyAndValue(line.substr(0, line.find("/*")));
        // Remembers the state before this line: the line that opens a quoted text still holds a
        // keyword, while those after it, up to and including the closing one, are passed over.
        const bool continuesText = isInText;
        // An odd number of quotes opens or closes a text that spans lines; a text that ends on its
        // own line has two and changes nothing.
        if (isInText || !key.empty())
            isInText ^= std::count(line.begin(), line.end(), '"') & 1;
        if (continuesText || key.empty())
            continue;
        if (key == "END")
            return true;
        if (key == "OBJECT") {
            ++depth;
            // An IMAGE object is taken only while no earlier one has supplied keywords.
            if (value == "IMAGE" && image.isEmpty())
                imageDepth = depth;
        } else if (key == "END_OBJECT") {
            // Compares before the depth drops, so only the END_OBJECT of the image itself ends it.
            if (depth-- == imageDepth)
                imageDepth = 0;
        } else {
            (imageDepth > 0 && depth == imageDepth ? image : file).set(key, value);
        }
    }
    return false;
}

short LoadPds(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader start(stream, 14);
    // Both markers are tried at the same place, since an unsuccessful accept does not move. The
    // test for PDS_VERSION_ID below relies on this too, as it continues at byte 0.
    const auto isWrapped = [&](size_t at) {
        return start.at(at).accept("NJPL1I00PDS") || start.accept("CCSD3Z");
    };
    if (isWrapped(2))
        return tvkDecline(context, "PDS: Can't load compressed files!");
    if (!isWrapped(0) && !start.accept("PDS_VERSION_ID"))
        return tvkNotRecognised;
    seekTo(stream, 0);
    ByteReader head(stream, longestLabel);
    // A first line without a value is let through; one with a value must name a known version.
    const std::string_view version = keyAndValue(readLine(head)).second;
    if (!version.empty() && version.find("SFDU_LABEL") == version.npos &&
        version.find("PDS3") == version.npos)
        return tvkNotRecognised;
    Label file, object;
    if (!readPdsLabel(head, file, object))
        return tvkReadError;

    // Without keywords from an IMAGE object, the picture is described by the file's own.
    const Label& image = object.isEmpty() ? file : object;
    const std::string_view pointer = file.text("^IMAGE");
    // Positions count from 1, so a pointer that gives no such number is taken as the name of a
    // separate file.
    if (!pointer.empty() && decimalOf(pointer) < 1)
        return tvkDecline(context, "PDS: The image is in another file !");
    const std::string_view coding = image.text("ENCODING_TYPE", "N/A");
    if (coding.find("N/A") == coding.npos && coding.find("NONE") == coding.npos)
        return tvkDecline(context, "PDS: Can't load compressed files!");
    const bool hasBands = image.count("BANDS") > 1;
    // Several bands are accepted if they are not interleaved, as the first band then comes first
    // as a whole. The npos is a constant of the type and has nothing to do with the pointer's
    // text.
    if (decimalOf(image.text("SAMPLE_BITS", "8")) != 8 ||
        (hasBands && image.text("BAND_STORAGE_TYPE").find("INTERLEAVED") != pointer.npos))
        return tvkDecline(context, "PDS: Bad data type !");
    if (hasBands)
        context->PictureFlags |= tvkPictureHoldsMore;

    // The pointer counts records unless it says bytes. With records of 800 bytes, 12 gives 11 *
    // 800 = 8800, the same as 8801 <BYTES>. Without a pointer the image follows the label records.
    const int64_t unit =
        pointer.find("<BYTES>") != pointer.npos ? 1 : std::max(decimalOf(file.text("RECORD_BYTES")), 0);
    const int64_t offset = unit * (pointer.empty() ? file.count("LABEL_RECORDS") : decimalOf(pointer) - 1);
    if (offset == 0)  // the label itself would be shown
        return tvkNotRecognised;
    Raster raster("Planetary Data System", image.count("LINE_SAMPLES"), image.count("LINES", "IMAGE_LINES"),
                  8);
    const int64_t prefix = image.count("LINE_PREFIX_BYTES");
    return readStoredRows(stream, context, raster,
                          {offset + prefix, prefix + raster.Width + image.count("LINE_SUFFIX_BYTES")});
}

}  // namespace

extern const FormatRows planetaryFormats = {
    formatRow("vicar", "Vicar", "vic,vicar,img").signature("LBLSIZE").reads(LoadVicar).byContent(),
    formatRow("pds", "Planetary Data System", "pds,img").reads(LoadPds).byContent(),
};
