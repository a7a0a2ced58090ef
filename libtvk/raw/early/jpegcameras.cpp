// Early cameras that store a JPEG picture in a file of their own, some without the parts that never change.
#include <algorithm>

#include "libtvk/formats/jpeg/data.h"

namespace {

template <size_t size>
void putBytes(ByteWriter& to, const char (&literal)[size])
{
    to.put(literal, size - 1);
}

// Copies fewer bytes if the file ends early; the JPEG reader then reports the damage.
void copyBytes(ByteReader& from, size_t size, ByteWriter& to)
{
    to.put(from.data(), std::min(size, from.left()));
    from.skip(size);
}

short loadJpegAt(_tvk_iostream_* stream, _ld_fileio* context, int64_t offset, const char* description)
{
    if (offset >= stream->Size || fseeko(stream->File, offset, SEEK_SET))
        return tvkNotRecognised;
    return LoadJpegData(stream, context, description, 0);
}

short loadRebuilt(const ByteWriter& jpeg, _ld_fileio* context, const char* description)
{
    const MemoryStream stream(jpeg.data(), jpeg.size());
    return stream ? LoadJpegData(stream, context, description, 0) : short(tvkNoMemory);
}

// Two quantiser tables and three scans. The codes are the standard ones, which libjpeg assumes. False for
// another kind of block.
bool rebuildQv10(ByteReader& in, ByteWriter& jpeg)
{
    if (in.be16() != 3)
        return false;
    const uint16_t scanLengths[3] = {in.be16(), in.be16(), in.be16()};
    putBytes(jpeg, "\xFF\xD8\xFF\xE0\x00\x10JFIF\x00\x01\x01\x01\x01\x2C\x01\x2C\x00\x00");
    for (const int table : {0, 1}) {
        putBytes(jpeg, "\xFF\xDB\x00\x43");
        jpeg.u8(table);
        copyBytes(in, 64, jpeg);
    }
    // 480 x 240 pixels, with chroma for every 3 x 2.
    putBytes(jpeg, "\xFF\xC0\x00\x11\x08\x00\xF0\x01\xE0\x03\x01\x32\x00\x02\x11\x01\x03\x11\x01");
    for (int scan = 0; scan < 3; ++scan) {
        putBytes(jpeg, "\xFF\xDA\x00\x08\x01");
        jpeg.u8(scan + 1);
        jpeg.u8(scan == 0 ? 0x00 : 0x11);
        putBytes(jpeg, "\x00\x3F\x00");
        copyBytes(in, scanLengths[scan], jpeg);
    }
    putBytes(jpeg, "\xFF\xD9");
    return true;
}

// Casio's QV cameras: a directory, and the blocks in its order.
short LoadCam(_tvk_iostream_* stream, _ld_fileio* context)
{
    const size_t headBytes = 6, entryBytes = 16, mostEntries = 256;
    ByteReader head(stream, headBytes + entryBytes * mostEntries);
    const size_t entries = head.at(4).be16();
    if (entries > mostEntries || head.left() < entries * entryBytes)
        return tvkNotRecognised;
    // 0 when there is none.
    const auto placeOf = [&](int tag) {
        int64_t place = int64_t(headBytes + entries * entryBytes);
        for (size_t i = 0; i < entries; ++i, place += head.be32())
            if (head.at(headBytes + i * entryBytes).be16() == tag)
                return place;
        return int64_t(0);
    };

    const std::pair<int, const char*> wholeJpegs[] = {{7, "QV-7000x Camera"},
                                                      {12, "QV-5000sx Camera"},
                                                      {10, "QV-5000sx Camera"},
                                                      {4, "QV-100 Camera"},
                                                      {9, "QV Camera"}};
    for (const auto& [tag, description] : wholeJpegs)
        if (const int64_t place = placeOf(tag))
            return loadJpegAt(stream, context, place, description);
    if (const int64_t place = placeOf(3); place && fseeko(stream->File, place, SEEK_SET) == 0) {
        ByteReader block(stream, 4 * 0x10000);
        if (ByteWriter jpeg; rebuildQv10(block, jpeg))
            return loadRebuilt(jpeg, context, "QV-10 Camera");
    }
    tvkSetText(context->ErrorText, "CAM : Not supported !");
    return tvkDeclined;
}

short LoadJ6i(_tvk_iostream_* stream, _ld_fileio* context)
{
    const uint32_t place = ByteReader(stream, 60).at(56).be32();
    return loadJpegAt(stream, context, place, "Ricoh Digital Camera");
}

// The JPEG of a DC120, with its bytes swapped in pairs. It holds sensor data: this is the fallback for files
// that the raw reader does not recognise.
short LoadKdc2(_tvk_iostream_* stream, _ld_fileio* context)
{
    const size_t headBytes = 15680;
    const int jpegCompression = 7;
    ByteReader head(stream, headBytes);
    if (head.size() < headBytes || !head.at(470).accept("Kodak DC120 ZOOM Digital Camera\0") ||
        head.at(707).u8() != jpegCompression)
        return tvkNotRecognised;
    ByteWriter jpeg;
    putBytes(jpeg, "\xFF\xD8\xFF\xE0\x00\x10JFIF\x00\x01\x02\x01\x00\x64\x00\x4B\x00\x00");
    ByteReader in(stream);
    for (in.skip(2); in.left() >= 2;)
        jpeg.be16(in.le16());
    return loadRebuilt(jpeg, context, "Kodak DC120 Digital Camera");
}

short LoadKdc(_tvk_iostream_* stream, _ld_fileio* context)
{
    return LoadKdc2(stream, context);
}

// In zigzag order. The chroma table omits its trailing 0x5C entries.
const char konicaLumaQuantisers[] =
    "\x0C\x08\x09\x0A\x09\x07\x0C\x0A\x0A\x0A\x0E\x0D\x0C\x0E\x12\x1F\x14\x12\x11\x11\x12\x26"
    "\x1B\x1C\x16\x1F\x2D\x27\x2F\x2E\x2C\x27\x2B\x2A\x32\x38\x47\x3C\x32\x35\x43\x35\x2A\x2B"
    "\x3E\x55\x3F\x43\x4A\x4C\x50\x51\x50\x30\x3C\x58\x5E\x57\x4E\x5D\x47\x4E\x50\x4D";
const char konicaChromaQuantisers[] = "\x0F\x10\x10\x16\x13\x16\x2C\x18\x18\x2C\x5C\x3D\x34\x3D";

// A BMP header, and a JPEG without its quantiser tables.
short LoadKqp(_tvk_iostream_* stream, _ld_fileio* context)
{
    const size_t headBytes = 1106, beforeTables = 28;
    ByteReader head(stream, headBytes);
    if (head.size() < headBytes || !head.accept("BM") || !head.at(30).accept("JPEG") ||
        fseeko(stream->File, head.at(10).le32(), SEEK_SET))
        return tvkNotRecognised;
    ByteReader in(stream);
    ByteWriter jpeg;
    copyBytes(in, beforeTables, jpeg);
    putBytes(jpeg, "\x03\x19\x1E\x00");
    jpeg.fill(0, 12);
    putBytes(jpeg, "\xFF\xDB\x00\x84\x00");
    putBytes(jpeg, konicaLumaQuantisers);
    jpeg.u8(1);
    putBytes(jpeg, konicaChromaQuantisers);
    jpeg.fill(0x5C, 50);
    copyBytes(in, in.left(), jpeg);
    return loadRebuilt(jpeg, context, "Konica Camera File");
}

// The header stores its own length, which is always the same.
short LoadPmp(_tvk_iostream_* stream, _ld_fileio* context)
{
    const short result = loadJpegAt(stream, context, 124, "Sony DSC-F1 Cyber-shot");
    return result == tvkNotRecognised ? LoadJpegOther(stream, context) : result;
}

short LoadSj1(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 60);
    const uint32_t place = head.at(56).be32();
    return head.cut() ? short(tvkReadError) : loadJpegAt(stream, context, place, "Sega SJ-1 DIGIO");
}

}  // namespace

extern const FormatRows jpegCameraFormats = {
    formatRow("cam", "Casio QV-10/100 Camera", "cam").signature("\x07\x20MM").reads(LoadCam).byContent(),
    formatRow("j6i", "Ricoh Digital Camera", "j6i").signature("\x80>DSCIM").reads(LoadJ6i).byContent(),
    formatRow("kdc", "Kodak DC120 Digital Camera", "kdc").reads(LoadKdc).marks(tvkPictureHoldsMore),
    formatRow("kqp", "Konica Camera File", "kqp").reads(LoadKqp),
    formatRow("mcl", "Mystic Color Labs", "pic").reads(LoadKqp),
    formatRow("peg", "Pegasus Imaging", "pic").reads(LoadKqp),
    formatRow("pmp", "Sony DSC-F1 Cyber-shot", "pmp").signature("\0\0\0\x7C", 8).reads(LoadPmp).byContent(),
    formatRow("sj1", "Sega SJ-1 DIGIO", "sj1").signature("SJPX\1\0\0\0").reads(LoadSj1).byContent(),
};
