/*
 * Writes TIFF files with one or more pages. TiffCreate writes a header that leads to no directory
 * yet, each TiffAddPicture appends a page, and TiffClose closes the stream and frees the handle.
 * For a page, TiffWriteSetup settles the layout; TiffWriteImage then leaves a gap for the
 * directory, writes the strips behind it, fills the gap and links the page to the one before.
 * TiffFile carries the end of the last page and the place of the open link from page to page.
 */
#include "libtvk/formats/tiff/write/writer.h"

#include <algorithm>

#include "libtvk/formats/tiff/write/strips.h"

namespace {

// ---- Page layout ----

// Codes of TVK_SAVE_PARAMS::Compression. From 5 on they mean something else for one-bit pictures.
enum Choice {
    ChoicePackBits = 1,
    ChoiceLzw,
    ChoiceLzwPredictor,
    ChoiceDeflate,
    // Counts up to 5, the same as ChoiceGroup3, so compressionFor has to look at the bits as well.
    ChoiceJpeg,
    ChoiceGroup3 = 5,
    ChoiceGroup32D,
    ChoiceGroup4,
};

int bitsFor(const _sv_fileio& context)
{
    if (context.Type == tvkTypeBit)
        return 1;
    if (context.Type == tvkTrueColourTypes)
        return context.SourceType & tvkFourByteTypes ? 32 : 24;
    // An unset ColorUsed counts as 256. Up to 4 colours take 2 bits, 5 take 4 and 17 take 8; one
    // bit is left to tvkTypeBit.
    const int colours = context.ColorUsed > 0 ? context.ColorUsed : 256;
    return colours <= 4 ? 2 : colours <= 16 ? 4 : 8;
}

int compressionFor(const _sv_fileio& context, int bits)
{
    const int choice = context.Params.Compression;
    switch (choice) {
        case ChoicePackBits:
            return TiffPackBits;
        case ChoiceLzw:
        case ChoiceLzwPredictor:
            return TiffLzw;
        case ChoiceDeflate:
            return TiffOldDeflate;
    }
    if (bits == 1)
        return choice == ChoiceGroup3 || choice == ChoiceGroup32D ? TiffGroup3
               : choice == ChoiceGroup4                           ? TiffGroup4
                                                                  : TiffUncompressed;
    // JPEG changes sample values slightly, which would turn palette indexes into other colours, so
    // 8 bits pass only for grey. Pictures that don't suit their choice are stored uncompressed.
    const bool suitsJpeg = bits == 24 || (bits == 8 && context.Type == tvkTypeGrey);
    return choice == ChoiceJpeg && suitsJpeg ? TiffJpeg : TiffUncompressed;
}

int rowsPerStripFor(const _sv_fileio& context, const _tiff_writer& page)
{
    const int jpegRows = 16, stripBits = 1 << 16;
    if (page.Compression == TiffPackBits)
        return 1;
    if (context.Params.OnlyOneStrip)
        return page.Height;
    // Other strips aim at 65536 bits, or 8 KB: for 1000 pixels of 24 bits, 65536 / 1000 / 24 gives
    // 2 rows. A row longer than that still gets a strip. The 16 rows for JPEG are the height of
    // one row of blocks when chroma is halved both ways.
    return page.Compression == TiffJpeg ? jpegRows : std::max(stripBits / page.Width / page.Bits, 1);
}

short TiffWriteSetup(_sv_fileio* context, _sv_info* info, _tiff_writer* page)
{
    const int choice = context->Params.Compression, blockBytes = 1 << 18;
    page->Width = context->Width;
    page->Height = context->Height;
    page->Bits = bitsFor(*context);
    page->IsCmyk = context->SourceType == tvkTypeCmyk;
    page->Compression = compressionFor(*context, page->Bits);
    page->Options2D = page->Compression == TiffGroup3 && choice == ChoiceGroup32D;
    // LzwCoder subtracts whole bytes, so the predictor needs pixels of at least 8 bits.
    page->PredictorFlag = choice == ChoiceLzwPredictor && page->Bits >= 8;
    page->RowsPerStrip = std::min(rowsPerStripFor(*context, *page), page->Height);
    // Rounds up: 100 rows in strips of 16 make 7 strips, the last with 4 rows.
    page->StripCount = (page->Height + page->RowsPerStrip - 1) / page->RowsPerStrip;
    page->StripRowBytes = tvkPaddedBytes(page->Width, page->Bits, 1);
    // A block has up to 256 KB, but at least one row and no more than a strip. Rows of 15000 bytes
    // give 262144 / 15000 = 17, if the strip has that many.
    page->RowsPerBlock = std::clamp(blockBytes / page->StripRowBytes, 1, page->RowsPerStrip);
    if (page->Compression == TiffLzw && !tvkIsLZWEnabled())
        return tvkWrongType;

    SaveInfoInit(info);
    if (page->IsCmyk)
        info->Flags = FlagCmyk;
    info->BitsPerPlane = int16_t(page->Bits);
    info->BytesPerPlane = page->StripRowBytes;
    info->RowsPerBlock = page->RowsPerBlock;
    info->PaletteBits = 16;
    if (context->Type == tvkTypePalette)
        info->PaletteKind = PaletteRgb | PaletteSeparate;
    return InitializeWriteBlock(context, info);
}

// ---- The directory ----

int photometricOf(const _sv_fileio& context, const _tiff_writer& page)
{
    switch (context.Type) {
        case tvkTypeBit:
            return page.Compression == TiffGroup3 || page.Compression == TiffGroup4 ? TiffWhiteIsZero
                                                                                    : TiffBlackIsZero;
        case tvkTypeGrey:
            return TiffBlackIsZero;
        case tvkTypePalette:
            return TiffPalette;
        default:
            // libjpeg converts RGB to YCbCr by default, so a JPEG page must be declared that way.
            return page.IsCmyk ? TiffCmyk : page.Compression == TiffJpeg ? TiffYCbCr : TiffRgb;
    }
}

void setResolution(int tag, int dpi, TiffDirectoryWriter* directory)
{
    const int usual = 72;
    directory->set(tag, ExifRational, {uint32_t(dpi > 0 ? dpi : usual), 1});
}

void describePage(const _sv_fileio& context, const _sv_info& info, const _tiff_writer& page,
                  TiffDirectoryWriter* directory)
{
    // 24 bits become 3 samples of 8 and 32 become 4 of 8, while 4 bits stay one sample of 4.
    const uint32_t bits = uint32_t(std::min(page.Bits, 8)), samples = uint32_t(page.Bits) / bits;
    const auto set = [&](int tag, ExifType type, int value) { directory->set(tag, type, {uint32_t(value)}); };
    set(TiffImageWidth, ExifLong, page.Width);
    set(TiffImageLength, ExifLong, page.Height);
    directory->set(TiffBitsPerSample, ExifShort, std::vector<uint32_t>(samples, bits));
    set(TiffCompressionTag, ExifShort, page.Compression);
    set(TiffPhotometricTag, ExifShort, photometricOf(context, page));
    if (context.Comment)
        directory->set(TiffImageDescription, ExifAscii, context.Comment, strlen(context.Comment) + 1);
    set(TiffSamplesPerPixel, ExifShort, int(samples));
    set(TiffRowsPerStrip, ExifLong, page.RowsPerStrip);
    setResolution(TiffXResolution, context.Xdpi, directory);
    setResolution(TiffYResolution, context.Ydpi, directory);
    set(TiffPlanarConfiguration, ExifShort, 1);
    if (page.Options2D)
        set(TiffT4Options, ExifLong, page.Options2D);
    set(TiffResolutionUnit, ExifShort, TiffPerInch);
    directory->set(TiffSoftware, ExifAscii, "QUORVANE", sizeof "QUORVANE");
    if (page.Compression == TiffLzw)
        set(TiffPredictor, ExifShort, page.PredictorFlag ? TiffPredictDifferences : 1);
    // Three colours of 2 bytes for each of the 1 << Bits indexes, so 6 << 8 = 1536 bytes for 8
    // bits. This matches the 16-bit separate palette that TiffWriteSetup asks for.
    if (context.Type == tvkTypePalette)
        directory->set(TiffColorMap, ExifShort, info.Palette, size_t(3 * 2) << page.Bits);
    if (samples == 4 && !page.IsCmyk)
        set(TiffExtraSamples, ExifShort, TiffPlainAlpha);
}

// ---- Strips ----

// Everything in a TIFF file begins at an even offset.
int64_t evenPosition(_tvk_iostream_* stream)
{
    const int64_t position = ftello(stream->File);
    if (position % 2)
        putc(0, stream->File);
    // An odd position such as 101 has just been given one zero byte and becomes 102.
    return position + position % 2;
}

bool isWithinReach(_tvk_iostream_* stream)
{
    // TIFF offsets have 32 bits, so a page must not run past 4 GB. The stream's error mark stays
    // set after a failed write, so this also reports writes that a coder did not check.
    return ftello(stream->File) <= int64_t(UINT32_MAX) && !ferror(stream->File);
}

short writeStrip(_sv_fileio* context, const _sv_info& info, int rows, TiffStripCoder* coder)
{
    if (const short failure = coder->start(rows))
        return failure;
    for (int count; rows > 0; rows -= count) {
        // Blocks don't cross the end of a strip, since rows counts what is left of it: 100 rows in
        // blocks of 17 come as five of 17 and one of 15.
        count = std::min(rows, info.RowsPerBlock);
        if (const short stop = WriteBlock(context, -1, count))
            return stop;
        if (const short failure = coder->add(info.Buffer, count))
            return failure;
    }
    return coder->finish();
}

short writeStrips(_tvk_iostream_* stream, _sv_fileio* context, const _sv_info& info, const _tiff_writer& page,
                  TiffDirectoryWriter* directory)
{
    const TiffStripCoderPointer coder = tvkTiffStripCoder(page, context->Params.Quality, stream);
    std::vector<uint32_t> places, sizes;
    for (int y = 0; y < page.Height; y += page.RowsPerStrip) {
        const int64_t place = evenPosition(stream);
        const int rows = std::min(page.RowsPerStrip, page.Height - y);
        if (const short failure = writeStrip(context, info, rows, coder.get()))
            return failure;
        if (!isWithinReach(stream))
            return tvkWriteError;
        places.push_back(uint32_t(place));
        sizes.push_back(uint32_t(ftello(stream->File) - place));
    }
    // These replace the zeros that TiffWriteImage set, with the same number of values, so the
    // directory keeps its size.
    directory->set(TiffStripOffsets, ExifLong, places);
    directory->set(TiffStripByteCounts, ExifLong, sizes);
    if (page.Compression != TiffJpeg)
        return tvkOk;
    const int64_t place = evenPosition(stream);
    const short result = coder->writeTables();
    directory->setPlace(TiffJpegTables, ExifUndefined, uint32_t(ftello(stream->File) - place),
                        uint32_t(place));
    return result;
}

// ---- Files ----

struct TiffFile {
    // Members are destroyed in reverse order, so this one has to stay above the stream.
    std::unique_ptr<char[]> buffer;  // the stream's buffer; must outlive the stream
    OwnedStream stream;
    int64_t end;   // of the last page
    int64_t link;  // where the offset of the next directory goes
    TiffMakerNote note = {};
};

// Writes the maker note at its original offset if that is still free, which it usually is only before the
// first page.
short writeMakerNote(TiffFile* file, const _sv_fileio& context)
{
    TiffMakerNote note = tvkTiffMakerNote(context);
    // A later page with the same note finds the place taken and writes no second copy. file->note
    // still holds the first one, which addExif compares.
    if (note.bytes.empty() || note.place < file->end)
        return tvkOk;
    FILE* const out = file->stream->File;
    if (fseeko(out, note.place, SEEK_SET) ||
        fwrite(note.bytes.data(), 1, note.bytes.size(), out) != note.bytes.size())
        return tvkWriteError;
    // With a note of 300 bytes at 900, the first page's directory starts at 1200, and the bytes
    // between the header and 900 stay unused.
    file->end = note.place + int64_t(note.bytes.size());
    file->note = std::move(note);
    return tvkOk;
}

// The directory and its values precede the strips in the file, but are written after them.
short TiffWriteImage(TiffFile* file, _sv_fileio* context, const _sv_info& info, const _tiff_writer& page)
{
    _tvk_iostream_* const stream = file->stream.get();
    TiffDirectoryWriter directory;
    describePage(*context, info, page, &directory);
    // Zeros stand in for values known only after the strips are written. Each entry needs its
    // final count now, since build(0) measures the gap for the directory.
    const std::vector<uint32_t> unknown(size_t(page.StripCount));
    directory.set(TiffStripOffsets, ExifLong, unknown);
    directory.set(TiffStripByteCounts, ExifLong, unknown);
    if (page.Compression == TiffJpeg)
        directory.setPlace(TiffJpegTables, ExifUndefined, 0, 0);
    if (const short failure = writeMakerNote(file, *context))
        return failure;
    // Comes after writeMakerNote, because the EXIF entries may point to the note in the file.
    tvkWriteTiffMetadata(*context, file->note, &directory);

    const int64_t place = file->end + file->end % 2;
    const size_t size = directory.build(0).size();
    if (fseeko(stream->File, place + int64_t(size), SEEK_SET) || !isWithinReach(stream))
        return tvkWriteError;
    if (const short failure = writeStrips(stream, context, info, page, &directory))
        return failure;
    // Taken before seeking back, as the next page starts behind the strips and not behind the
    // directory.
    const int64_t end = ftello(stream->File);
    const std::vector<unsigned char> built = directory.build(uint32_t(place));
    if (built.size() != size)
        return tvkNoMemory;
    if (fseeko(stream->File, place, SEEK_SET) || fwrite(built.data(), 1, size, stream->File) != size ||
        fseeko(stream->File, file->link, SEEK_SET))
        return tvkWriteError;
    // The link comes last: if a step before it fails, the chain of directories does not lead to a
    // half-written page.
    tvkStreamWriteLongLsbf(uint32_t(place), stream);
    file->link = place + int64_t(directory.nextPlace());
    file->end = end;
    return tvkOk;
}

short TiffCreate(const char* path, int, const TVK_SAVE_PARAMS*, void** handle)
{
    const size_t bufferSize = 1 << 18;  // strips are small, and writing them one by one is slow
    const int64_t headerSize = 8, link = 4;
    std::unique_ptr<TiffFile> file(
        new TiffFile{std::unique_ptr<char[]>(new char[bufferSize]), tvkCreateFile(path), headerSize, link});
    if (!file->stream)
        return tvkCannotCreate;
    // setvbuf has to come before any other operation on the stream.
    setvbuf(file->stream->File, file->buffer.get(), _IOFBF, bufferSize);
    ByteWriter header;
    // Four bytes with the literal's closing zero: II for little-endian, then the number 42 as 2A
    // 00.
    header.put("II*", 4);
    header.le32(0);  // until there is a page
    header.writeTo(file->stream.get());
    *handle = file.release();
    return tvkOk;
}

short TiffAddPicture(void* handle, _sv_fileio* context)
{
    _tiff_writer page;
    _sv_info info;
    if (const short refusal = TiffWriteSetup(context, &info, &page))
        return refusal;
    const short result = TiffWriteImage(static_cast<TiffFile*>(handle), context, info, page);
    // Undoes the setup, so it has to run even if writing the page failed.
    ExitWriteBlock(context);
    return result;
}

short TiffClose(void* handle)
{
    // Takes the handle back from the caller. The stream is closed while its buffer still exists,
    // and the buffer goes when the function returns.
    const std::unique_ptr<TiffFile> file(static_cast<TiffFile*>(handle));
    return tvkStreamClose(file->stream.release());
}

}  // namespace

const tvkPageWriter tiffPages = {TiffCreate, TiffAddPicture, TiffClose};

short SaveTiff(const char* path, _sv_fileio* context)
{
    return tvkSaveOnePage(tiffPages, path, context);
}

void TiffGetFormat(_tvk_savetype* types)
{
    tvkAccept(types,
              {tvkFourByteTypes, tvkThreeByteTypes, tvkTypeGrey, tvkTypePalette, tvkTypeBit, tvkTypeCmyk});
}
