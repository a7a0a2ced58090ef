// Application files whose embedded pictures are found by a signature search, or by walking their records.
#include "libtvk/formats-special/containers/compoundfile.h"
#include "libtvk/formats-special/containers/documentrow.h"
#include "libtvk/formats-special/containers/picturelist.h"
#include "libtvk/formats-special/shared/raster.h"

namespace {

const size_t compoundHeaderSize = 512;

// The texts are kept as bare pointers, and a loader made by allPictures holds a copy of this for
// as long as it exists, so they must be literals or live as long.
struct Scan {
    size_t from;
    const char* description;
    const char* reason;  // the error text if there is no picture
};

template <class... Patterns>
tvkLoadFunction allPictures(Scan scan, Patterns... patterns)
{
    // The patterns are captured one by one, and the list is built anew in each call. A captured
    // initializer_list would refer to an array that is gone when the loader runs.
    return [=](_tvk_iostream_* stream, _ld_fileio* context) {
        ByteReader file(stream);
        PictureList pictures(context);
        pictures.addAll(file.at(scan.from), {patterns...});
        return pictures.read(stream, scan.description, scan.reason);
    };
}

// Only the first `searched` bytes of the file are searched.
short readFirstPicture(_tvk_iostream_* stream, _ld_fileio* context, Scan scan, StartPatterns patterns,
                       size_t searched = SIZE_MAX)
{
    // Callers may have read from the stream already, and the offsets found must count from the
    // start of the file.
    seekTo(stream, 0);
    ByteReader file(stream, searched);
    // At most one picture is added, with the number 0, so a request for a later one would find
    // nothing without this reset.
    context->Params.ImageWanted = 0;
    PictureList pictures(context);
    if (const std::optional<PicturePlace> place = findPicture(file.at(scan.from), patterns))
        pictures.add(*place);
    return pictures.read(stream, scan.description, scan.reason);
}

short readPresentationPictures(const uint8_t* data, size_t size, _ld_fileio* context)
{
    const struct {
        uint32_t type;
        Codec codec;
        size_t headSize;  // one or two checksums and a tag
    } kinds[] = {{0xF01E6E00, Codec::Png, 17},
                 {0xF01E6E10, Codec::Png, 33},
                 {0xF01D46A0, Codec::Jpeg, 17},
                 {0xF01D46B0, Codec::Jpeg, 33}};
    const char noPictures[] = "PPS : No images !";
    if (size == 0)
        return tvkDecline(context, noPictures);
    PictureList pictures(context);
    ByteReader in(data, size);
    while (!pictures.isEnough()) {
        const uint32_t type = in.le32(), length = in.le32();
        // A length of 0, or one greater than the whole data, ends the walk, and the pictures found
        // so far are used.
        if (length == 0 || length > size)
            break;
        // The reader stands after the record's 8-byte head, so a first record of type 0xF01E6E00
        // has its PNG at 8 + 17 = 25. Adding a place does not move the reader, and the skip by the
        // length leads to the next record.
        for (const auto& kind : kinds)
            if (type == kind.type)
                pictures.add({kind.codec, int64_t(in.position() + kind.headSize)});
        in.skip(length);
    }
    // The places count from data and not from the start of the file, so the picture is read from a
    // stream over these same bytes.
    const MemoryStream records(data, size);
    return records ? pictures.read(records, "PowerPoint", noPictures) : short(tvkNoMemory);
}

short LoadPps(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader file(stream);
    CompoundFile compound(file.data(), file.size());
    // The directory is unreadable, but the pictures often come first in the file.
    if (compound.streams().empty()) {
        file.skip(compoundHeaderSize);
        return readPresentationPictures(file.data(), file.left(), context);
    }
    // Stays empty if there is no stream of that name, and the size 0 then makes
    // readPresentationPictures decline. Once a stream has given bytes, later ones of the same name
    // are ignored.
    std::vector<uint8_t> records;
    for (const CompoundFile::Stream& part : compound.streams())
        if (part.name == u"Pictures" && records.empty())
            records = compound.take(part);
    return readPresentationPictures(records.data(), records.size(), context);
}

short LoadInventor(_tvk_iostream_* stream, _ld_fileio* context)
{
    const char description[] = "Inventor Thumbnail";
    const ByteReader file(stream);
    CompoundFile compound(file.data(), file.size());
    if (compound.streams().empty())
        return readFirstPicture(stream, context, {4, description, nullptr}, {pngStart});
    context->Params.ImageWanted = 0;
    for (const CompoundFile::Stream& part : compound.streams()) {
        const std::vector<uint8_t> bytes = compound.take(part);
        ByteReader in(bytes.data(), bytes.size());
        if (const std::optional<PicturePlace> place = findPicture(in, {pngStart})) {
            // The search left the reader one byte past the start of the match, so it is moved
            // back. The picture is read from memory, since its offset is relative to this stream
            // and not to the file.
            in.at(size_t(place->offset));
            return readEmbedded(in.data(), in.left(), context, Codec::Png, description);
        }
    }
    return tvkNotRecognised;
}

short LoadUleadPe4(_tvk_iostream_* stream, _ld_fileio* context)
{
    const int pictureRecord = 57;
    ByteReader file(stream);
    PictureList pictures(context);
    // A record has its type, 6 bytes, the size and 12 more bytes before the JPEG. The first record
    // starts at 676, so its picture is at 700; with a size of 1000, the next record is at 700 +
    // 1000 + 4 = 1704. Another type ends the walk.
    for (file.at(676); !pictures.isEnough() && file.le16() == pictureRecord;) {
        file.skip(6);
        const size_t size = file.le32();
        if (file.take(12))
            pictures.add({Codec::Jpeg, int64_t(file.position())});
        file.skip(size + 4);
    }
    return pictures.read(stream, "Ulead Texture", "PE4 : No images !");
}

short LoadPzp(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader file(stream);
    PictureList pictures(context);
    file.skip(compoundHeaderSize);
    // Matches at an offset that is not a multiple of four are passed over and not counted: one at
    // 1026 is ignored, one at 1028 is a picture.
    while (const std::optional<PicturePlace> place = findPicture(file, {pngStart}))
        if (place->offset % 4 == 0)
            pictures.add(*place);
    return pictures.read(stream, "MGI Photosuite Project", "PZP : No images !");
}

// The preview, and then the pictures that the drawing uses.
short LoadXar(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader file(stream);
    // The length at byte 12 belongs to data that is skipped along with 4 more bytes. If it is 30,
    // the preview's size is at 16 + 30 + 4 = 50 and the GIF, which becomes picture 0, at 54.
    file.skip(size_t(file.at(12).le32()) + 4);
    const size_t previewSize = file.le32();
    PictureList pictures(context);
    pictures.add({Codec::Gif, int64_t(file.position())});
    file.skip(previewSize);
    pictures.addAll(file, {pngStart, jfifName});
    return pictures.read(stream, "Xara", "XARA : No images !");
}

tvkLoadFunction coverDesigner(const char* description)
{
    return allPictures({12, description, "NCD : No images !"}, pngStart);
}

short LoadCrd(_tvk_iostream_* stream, _ld_fileio* context)
{
    return readFirstPicture(stream, context, {11, "PowerCard maker", "CRD : No images !"}, {jfifName});
}

short LoadSkp(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 32);
    // The name has 14 characters, stated as 0x0E before it, and is stored with one or two bytes
    // for each. The longer form takes 4 + 28 = 32 bytes, just what the reader holds. The format's
    // row has no signature, so the test is made here.
    if (!head.accept("\x0ESketchUp Model") &&
        !head.accept("\xFF\xFE\xFF\x0ES\0k\0e\0t\0c\0h\0U\0p\0 \0M\0o\0d\0e\0l\0"))
        return tvkNotRecognised;
    return readFirstPicture(stream, context, {head.position(), "SketchUp component", "SKP : No preview !"},
                            {pngStart});
}

short LoadSkf(_tvk_iostream_* stream, _ld_fileio* context)
{
    // BM is short enough to occur by chance, so the search covers only bytes 4 to 132.
    return readFirstPicture(stream, context, {4, "Autodesk SKETCH Thumbnail", nullptr}, {bmpStart}, 133);
}

short LoadPld(_tvk_iostream_* stream, _ld_fileio* context)
{
    const size_t searched = 150;
    ByteReader head(stream, searched);
    // If neither signature is found in the first 150 bytes, a JPEG is assumed to start right
    // behind them.
    const PicturePlace place =
        findPicture(head.at(19), {pngStart, jfifName}).value_or(PicturePlace{Codec::Jpeg, searched});
    return readEmbedded(stream, context, place.codec, place.offset, "PhotoLine");
}

struct ArtrageChunk {
    ArtrageChunk(_tvk_iostream_* stream, int64_t offset) : data(offset + 12)
    {
        seekTo(stream, offset);
        ByteReader head(stream, 12);
        type = head.le32();
        length = head.le32();
        // A head that is cut off, has a nonzero last field or states more than the stream's size
        // is turned into the end mark, so the loop in LoadArtrage can stop on the length alone.
        if (head.le32() != 0 || head.cut() || length > stream->Size)
            length = 0;
    }

    int64_t data, length;  // a length of 0 marks the end of the file
    uint32_t type;
};

short LoadArtrage(_tvk_iostream_* stream, _ld_fileio* context)
{
    const uint32_t firstVersionPreview = 0xFF00300B, smallPreview = 0xFF003081, largePreview = 0xFF003B00;
    ByteReader head(stream, 40);
    head.at(31);
    const bool isSecondVersion = head.accept("ArtRage 2");
    // The longer name comes first, since ArtRage alone would match it too. In each case the chunks
    // start 6 bytes after the name: 31 + 9 + 6 = 46, 31 + 7 + 6 = 44 and 31 + 8 + 6 = 45.
    const int64_t first = isSecondVersion           ? 46
                          : head.accept("ArtRage")  ? 44
                          : head.accept("Paintbox") ? 45
                                                    : 0;
    if (first == 0)
        return tvkNotRecognised;
    for (ArtrageChunk chunk(stream, first); chunk.length > 0; chunk = {stream, chunk.data + chunk.length}) {
        if (isSecondVersion ? chunk.type != smallPreview && chunk.type != largePreview
                            : chunk.type != firstVersionPreview)
            continue;
        // Unless a reduced picture is enough, the chunk after the preview is looked at: it must
        // exist and lie within the file, and it is used instead if it is the large preview. A
        // reduced load takes the first preview found.
        if (!(context->Params.Flags & tvkLoadReduced)) {
            const ArtrageChunk next(stream, chunk.data + chunk.length);
            if (next.length == 0 || next.length > stream->Size - next.data)
                return tvkNotRecognised;
            if (next.type == largePreview)
                chunk = next;
        }
        return readEmbedded(stream, context, Codec::Png, chunk.data, "Artrage");
    }
    return tvkNotRecognised;
}

const char compoundStart[] = "\xD0\xCF\x11\xE0";

}  // namespace

// The number in an allPictures row is where its search starts: 8 for aphp is the byte after its
// signature, and 16 for btn is 12 + 4.
extern const FormatRows scannedDocumentFormats = {
    documentRow("pps", "PowerPoint (images)", "pps").signature(compoundSignature).reads(LoadPps),
    documentRow("ppt", "PowerPoint Presentation (images)", "ppt").signature(compoundSignature).reads(LoadPps),
    documentRow("upe4", "Ulead Texture (images)", "pe4").signature("IIO2").reads(LoadUleadPe4),
    documentRow("pzp", "MGI Photosuite Project (images)", "pzp").signature(compoundSignature).reads(LoadPzp),
    documentRow("aphp", "Adobe PhotoParade (images)", "php")
        .signature("\0\0\0\x18XPB!")
        .reads(allPictures({8, "Adobe PhotoParade", "PHP : No images !"}, jfifName)),
    documentRow("xar", "Xara (images)", "xar").signature("XARA").reads(LoadXar).byContent(),
    documentRow("cncd", "CoverDesigner (images)", "ncd")
        .signature("COVER EDITOR")
        .reads(coverDesigner("CoverDesigner")),
    documentRow("cnct", "CoverDesigner Template (images)", "nct")
        .signature("COVER EDITOR")
        .reads(coverDesigner("CoverDesigner template")),
    documentRow("btn", "JustButtons animated bitmap", "btn")
        .signature("TPF0", 12)
        .reads(allPictures({16, "JustButtons animated bitmap", "BTN : No images !"}, bmpStart)),
    documentRow("ssp", "Axialis Screensaver (images)", "ssp")
        .signature("AXSSP")
        .reads(allPictures({5, "Axialis Screensaver", "SSP : No images !"}, pngStart, jfifName)),
    documentRow("hta", "Hemera Thumbs", "hta")
        .signature("\x89HTA")
        .reads(allPictures({64, "Hemera Thumbs", nullptr}, pngStart))
        .byContent(),
    documentRow("tsk", "Pocket PC Themes (images)", "tsk")
        .signature("MSCF")
        .reads(allPictures({4, "Pocket PC Themes", "TSK : No images !"}, pngStart, jpegStart, gifStart)),
    documentRow("crd", "PowerCard maker", "crd").signature("\tCardMaker").reads(LoadCrd),
    documentRow("skp", "Autodesk SketchUp component", "skp,skb").reads(LoadSkp).byContent(),
    documentRow("ipt", "Inventor Fusion thumbnail", "ipt").signature(compoundStart).reads(LoadInventor),
    documentRow("iam", "Inventor Assembly thumbnail", "iam").signature(compoundStart).reads(LoadInventor),
    documentRow("ipn", "Inventor Presentation thumbnail", "ipn").signature(compoundStart).reads(LoadInventor),
    documentRow("skf", "Autodesk SKETCH thumbnail", "skf").signature("\n\0\0\0").reads(LoadSkf),
    documentRow("qcad", "Autodesk QuickCAD thumbnail", "cad").signature("\n\0\0\0").reads(LoadSkf),
    documentRow("pld", "PhotoLine (preview)", "pld")
        .signature("Photo Line Document")
        .reads(LoadPld)
        .alwaysPresent(),
    documentRow("ptg", "Artrage", "ptg").signature("Ambient Design Project file. ").reads(LoadArtrage),
};
