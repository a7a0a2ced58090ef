/*
 * Compresses rows from the save pipeline into a JPEG file, with comment, metadata and ICC profile
 * in front of the picture data. start() sets up the pipeline and the encoder and writes the
 * markers, the rows follow, and finish() completes the file. SaveJpegData does this in one go,
 * while SaveJpegBegin, SaveJpegWrite and SaveJpegEnd let the caller supply single rows and share a
 * JpegSave between the calls. Errors raised by libjpeg end the encoder's run() and become result
 * codes in failure().
 */
#include <algorithm>
#include <memory>

#include <jerror.h>

#include "libtvk/formats/jpeg/jpeg.h"

namespace {

const int rowsPerBlock = 16;

// Pictures of one bit per pixel are also written as grey with 8 bits, since JPEG has no smaller
// depth here.
bool isGrey(const _sv_fileio& context)
{
    return context.Type == tvkTypeBit || context.Type == tvkTypeGrey;
}

// CMYK has no case of its own: it passes as tvkTrueColourTypes, and start() recognises it by
// SourceType.
bool isAccepted(const _sv_fileio& context)
{
    return isGrey(context) || context.Type == tvkTrueColourTypes;
}

void setResolution(const _sv_fileio& context, jpeg_compress_struct* jpeg)
{
    // JFIF stores each density in 16 bits. If one value does not fit, neither is written, and
    // libjpeg's default of no unit stays.
    if (context.Xdpi < 1 || context.Xdpi > UINT16_MAX || context.Ydpi < 1 || context.Ydpi > UINT16_MAX)
        return;  // unknown
    jpeg->density_unit = 1;
    jpeg->X_density = UINT16(context.Xdpi);
    jpeg->Y_density = UINT16(context.Ydpi);
}

void setSampling(int choice, jpeg_compress_struct* jpeg)
{
    // Only YCbCr is subsampled: grey pictures have no chroma, and all four inks of CMYK carry detail.
    if (jpeg->jpeg_color_space != JCS_YCbCr || choice < tvkChroma2x2 || choice > tvkChroma1x1)
        return;
    // Only the luma factors change; the chroma components keep 1 x 1 from the defaults, so the
    // ratio is the subsampling. tvkChroma2x2 gives 2 x 2, one chroma sample for four pixels. A
    // choice out of range leaves libjpeg's default.
    jpeg->comp_info[0].h_samp_factor = choice == tvkChroma1x1 ? 1 : 2;
    jpeg->comp_info[0].v_samp_factor = choice == tvkChroma2x2 ? 2 : 1;
}

void setOptions(const _sv_fileio& context, int channels, jpeg_compress_struct* jpeg)
{
    const TVK_SAVE_PARAMS& params = context.Params;
    jpeg->image_width = JDIMENSION(context.Width);
    jpeg->image_height = JDIMENSION(context.Height);
    jpeg->input_components = channels;
    jpeg->in_color_space = channels == 1 ? JCS_GRAYSCALE : channels == 4 ? JCS_CMYK : JCS_RGB;
    // Needs in_color_space, from which it derives the file's colour space and sampling. It
    // overwrites the other settings, so everything below must come after it.
    jpeg_set_defaults(jpeg);
    jpeg->optimize_coding = params.OptimizeHuffman != 0;
    setResolution(context, jpeg);
    // TRUE limits the quantisation values to 255, as baseline decoders require, even at very low
    // quality.
    jpeg_set_quality(jpeg, params.Quality, TRUE);
    if (params.Interlaced)
        jpeg_simple_progression(jpeg);
    setSampling(params.SubSampling, jpeg);
    if (params.DctMethod == tvkDctFast)
        jpeg->dct_method = JDCT_IFAST;
    else if (params.DctMethod == tvkDctFloat)
        jpeg->dct_method = JDCT_FLOAT;
    jpeg->smoothing_factor = params.SmoothFactor;
}

// False when it is too large.
bool writeMarker(jpeg_compress_struct* jpeg, int marker, const char* head, int headSize, const void* data,
                 int size)
{
    // Tested before the first byte goes out, so a refused block leaves no trace in the file. Once
    // the header has announced the length, exactly that many bytes must follow.
    if (headSize + size > jpegLargestMarker)
        return false;
    jpeg_write_m_header(jpeg, marker, unsigned(headSize + size));
    for (int i = 0; i < headSize; ++i)
        jpeg_write_m_byte(jpeg, head[i]);
    for (int i = 0; i < size; ++i)
        jpeg_write_m_byte(jpeg, static_cast<const unsigned char*>(data)[i]);
    return true;
}

// How many bytes of a long comment go into one marker. The next part should begin with a whole printable
// character: readers join the parts, or drop those that do not look like text.
int commentPart(const char* text, size_t left)
{
    // One byte stays free for the zero that writeComment puts behind each part.
    const int most = jpegLargestMarker - 1;
    if (left <= size_t(most))
        return int(left);
    // Refuses control characters and the continuation bytes of UTF-8. If the cut would fall
    // between 0xC3 and 0xA9, it moves back before 0xC3, and the character stays whole in the next
    // part.
    const auto canBegin = [](unsigned char c) { return c >= ' ' && (c & 0xC0) != 0x80; };
    // text[part] exists, because here more than `most` bytes are left. If no good place turns up
    // within 64 bytes, the part is cut at full length.
    for (int part = most; part > most - 64; --part)
        if (canBegin((unsigned char)text[part]))
            return part;
    return most;
}

void writeComment(jpeg_compress_struct* jpeg, const char* text)
{
    for (size_t left = strlen(text); left > 0;) {
        const int part = commentPart(text, left);
        // The empty string supplies the final zero. A part and its zero fit into a marker by the
        // choice in commentPart, so the result needs no check. An empty comment writes no marker.
        writeMarker(jpeg, JPEG_COM, text, part, "", 1);
        text += part;
        left -= size_t(part);
    }
}

bool writeProfile(jpeg_compress_struct* jpeg, const _tvk_metadatentry& icc)
{
    char head[] = "ICC_PROFILE\0\1\1";  // with the chunk's number and the count of chunks
    const int headSize = 14;
    const int largestChunk = jpegLargestMarker - headSize;
    // Rounds up, so one byte more than largestChunk already needs two chunks.
    const int chunks = (icc.Size + largestChunk - 1) / largestChunk;
    // Number and count have one byte each. A larger profile is refused as a whole, before any
    // chunk is written.
    if (chunks > 255)
        return false;
    head[13] = char(chunks);
    for (int i = 0; i < chunks; ++i) {
        // Chunks are numbered from 1, and readers use the numbers to put them in order.
        head[12] = char(i + 1);
        const int done = i * largestChunk;
        writeMarker(jpeg, MarkerIcc, head, headSize, icc.Data + done,
                    std::min(largestChunk, icc.Size - done));
    }
    return true;
}

std::string_view contentOf(const _tvk_metadatentry& entry)
{
    return {reinterpret_cast<const char*>(entry.Data), size_t(entry.Size)};
}

bool isResources(const _tvk_metadatentry& entry)
{
    return entry.Type == tvkMetaIptc && beginsWith(contentOf(entry), jpegResourcesName);
}

// Each part gets the name again, since the reader recognises a resource marker by it before
// joining the parts.
void writeResources(jpeg_compress_struct* jpeg, const _tvk_metadatentry& entry)
{
    jpegSplitResources(contentOf(entry), [&](std::string_view part) {
        writeMarker(jpeg, MarkerIptc, jpegResourcesName.data(), int(jpegResourcesName.size()), part.data(),
                    int(part.size()));
    });
}

// 0 for entries that are not wanted or mean nothing in a JPEG file.
int markerFor(const _tvk_metadatentry& entry, const TVK_SAVE_PARAMS& params)
{
    // EXIF and both kinds of XMP use the same marker number, and readers tell them apart by the
    // name at the start of the data. APP6 data have no option and are always written.
    switch (entry.Type) {
        case tvkMetaExif:
            return params.KeepExif ? MarkerExif : 0;
        case tvkMetaXmp:
        case tvkMetaExtendedXmp:
            return params.KeepXmp ? MarkerExif : 0;
        case tvkMetaIptc:
            return params.KeepIptc ? MarkerIptc : 0;
        case tvkMetaIcc:
            return params.Flags & tvkSaveKeepIcc ? MarkerIcc : 0;
        case tvkMetaJpegApp6:
            return MarkerApp6;
        default:
            return 0;
    }
}

const char xmpName[] = "http://ns.adobe.com/xap/1.0/";

// sizeof counts the final zero, which is part of the name in the file. Other types get no head, so
// their data must already begin with whatever name they need.
int headSizeOf(const _tvk_metadatentry& entry)
{
    return entry.Type == tvkMetaXmp ? int(sizeof xmpName) : 0;
}

// libjpeg accepts these markers only between jpeg_start_compress and the first row.
void writeMetadata(jpeg_compress_struct* jpeg, _sv_fileio& context)
{
    if (context.Comment)
        writeComment(jpeg, context.Comment);
    for (const _tvk_metadatentry* entry = context.Metadata; entry; entry = entry->Next) {
        const int marker = markerFor(*entry, context.Params);
        bool isWritten = true;
        if (marker == MarkerIcc)
            isWritten = writeProfile(jpeg, *entry);
        else if (marker && isResources(*entry))
            writeResources(jpeg, *entry);
        else if (marker)
            isWritten = writeMarker(jpeg, marker, xmpName, headSizeOf(*entry), entry->Data, entry->Size);
        // Lost collects one bit for each type that did not fit, and saving goes on without the
        // block. Extended XMP counts as XMP.
        if (!isWritten)
            context.Lost |= 1u << (entry->Type == tvkMetaExtendedXmp ? int(tvkMetaXmp) : entry->Type);
    }
}

short failure(const JpegEncoder& encoder)
{
    return encoder.error() == JERR_FILE_WRITE ? tvkWriteError : tvkCodecFailed;
}

// Does everything that comes before the first row.
short start(JpegSave* save, _tvk_iostream_* stream)
{
    _sv_fileio& context = *save->Context;
    jpeg_compress_struct& jpeg = save->Encoder.jpeg;
    const int channels = isGrey(context) ? 1 : context.SourceType == tvkTypeCmyk ? 4 : 3;
    _sv_info& info = save->Info;
    SaveInfoInit(&info);
    strcpy(info.Description, "Jpeg");
    info.BitsPerPlane = int16_t(8 * channels);
    info.BytesPerPlane = context.Width * channels;
    info.RowsPerBlock = rowsPerBlock;
    if (channels == 4)
        info.Flags = FlagInvertedCmyk;
    // Comes before the encoder is opened, so a stop by the pipeline leaves the stream without JPEG
    // data.
    if (const short stop = InitializeWriteBlock(save->Context, &info))
        return stop;
    save->Encoder.open(stream->File);
    const bool started = save->Encoder.run([&] {
        setOptions(context, channels, &jpeg);
        // TRUE writes all tables into the file, which makes it readable by itself.
        jpeg_start_compress(&jpeg, TRUE);
        writeMetadata(&jpeg, context);
    });
    return started ? short(tvkOk) : failure(save->Encoder);
}

// WriteBlock fills info.Buffer with the next rows, which are then compressed. For a height of 40
// the blocks have 16, 16 and 8 rows.
short writeRows(JpegSave* save)
{
    const _sv_info& info = save->Info;
    for (int y = 0; y < save->Context->Height; y += rowsPerBlock) {
        const int count = std::min(rowsPerBlock, save->Context->Height - y);
        if (const short stop = WriteBlock(save->Context, -1, count))
            return stop;
        if (!save->Encoder.writeRows(info.Buffer, size_t(info.BytesPerPlane), count))
            return failure(save->Encoder);
    }
    return tvkOk;
}

// jpeg_finish_compress raises an error while rows are missing, so call this only after the last
// row. In a progressive file, most of the data are written only here.
short finish(JpegSave* save)
{
    jpeg_compress_struct& jpeg = save->Encoder.jpeg;
    return save->Encoder.run([&] { jpeg_finish_compress(&jpeg); }) ? short(tvkOk) : failure(save->Encoder);
}

}  // namespace

void JpegGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkThreeByteTypes, tvkTypeGrey, tvkTypeBit, tvkTypeCmyk});
}

short SaveJpegData(_tvk_iostream_* stream, _sv_fileio* context)
{
    if (!isAccepted(*context))
        return tvkWrongType;
    JpegSave save(context);
    short result = start(&save, stream);
    if (!result)
        result = writeRows(&save);
    // Closes the write block after success and failure alike; the end of the file is written only
    // if all rows went through.
    ExitWriteBlock(context);
    return result ? result : finish(&save);
}

short SaveJpeg(const char* path, _sv_fileio* context)
{
    // Checked before tvkWriteFile gets the path, so a wrong type does not touch the file.
    // SaveJpegData checks again because it can be called with a stream directly.
    if (!isAccepted(*context))
        return tvkWrongType;
    return tvkWriteFile(path, context, SaveJpegData);
}

short SaveJpegBegin(const char* path, _sv_fileio* context, JpegSave** handle)
{
    *handle = nullptr;
    if (!isAccepted(*context))
        return tvkWrongType;
    // Owns encoder and stream until start() has succeeded, so an early return releases both. After
    // that the caller must end with SaveJpegEnd.
    std::unique_ptr<JpegSave> save(new JpegSave(context));
    save->Stream = tvkCreateFile(path);
    if (!save->Stream)
        return tvkCannotCreate;
    if (const short refused = start(save.get(), save->Stream.get())) {
        ExitWriteBlock(context);
        return refused;
    }
    *handle = save.release();
    return tvkOk;
}

// Call it once for each row, from top to bottom, with Info.BytesPerPlane bytes in the layout
// chosen by start().
short SaveJpegWrite(JpegSave* save, const unsigned char* row)
{
    return save->Encoder.writeRows(row, size_t(save->Info.BytesPerPlane), 1) ? short(tvkOk)
                                                                             : failure(save->Encoder);
}

short SaveJpegEnd(JpegSave* handle)
{
    if (!handle)
        return tvkOk;
    const std::unique_ptr<JpegSave> save(handle);
    ExitWriteBlock(save->Context);
    // A file with missing rows is invalid.
    const short result = save->Encoder.jpeg.next_scanline == save->Encoder.jpeg.image_height
                             ? finish(save.get())
                             : short(tvkWriteError);
    // Closed by hand rather than by the destructor, because buffered bytes may reach the disk only
    // now and a failure must be reported. It is closed after an earlier error too, but then the
    // first error is returned.
    const short closed = tvkStreamClose(save->Stream.release());
    return result ? result : closed;
}
