// Kolor's raw format for panoramas: a 20-byte header and uncompressed rows. 16-bit samples are big-endian.
#include "libtvk/formats/kro.h"

#include <algorithm>
#include <memory>

#include "libtvk/core/rows/bombs.h"
#include "libtvk/formats/pnm/pnm.h"

namespace {

// The four numbers after the signature, in file order. readHeader restricts bits and components,
// while describe limits the width and height.
struct Header {
    uint32_t width, height, bits, components;
};

// False when this is not a KRO file.
bool readHeader(_tvk_iostream_* stream, Header* h)
{
    // Five big-endian numbers of 4 bytes, the signature first. The reads must keep the order of
    // the fields in the file.
    ByteReader in(stream, 20);
    const bool named = in.be32() == be32Of("KRO\1");
    h->width = in.be32();
    h->height = in.be32();
    h->bits = in.be32();
    h->components = in.be32();
    return named && !in.cut() && (h->bits == 8 || h->bits == 16) && h->components >= 1 && h->components <= 4;
}

// Fills in what both loaders share. They set the depth themselves afterwards, since LoadKro asks
// for 8 bits per sample and LoadKroBegin for the samples as stored.
void describe(const Header& h, _ld_info* info)
{
    // The limit is applied while the numbers are unsigned: 0xFFFFFFFF becomes 1048576, where a
    // plain conversion to int would give -1.
    const uint32_t tooLarge = 1 << 20;
    LoadInfoInit(info);
    info->Width = int(std::min(h.width, tooLarge));
    info->Height = int(std::min(h.height, tooLarge));
    tvkSetText(info->Description, "AutoPano RAW format");
}

// Writes the file's header and starts the pipeline.
short startRows(_tvk_iostream_* stream, _sv_fileio* context, _sv_info* info)
{
    ByteWriter head;
    head.be32(be32Of("KRO\1"));
    head.be32(uint32_t(context->Width));
    head.be32(uint32_t(context->Height));
    // Samples are written with 8 bits, so 24 bits per pixel make 3 components.
    head.be32(8);
    head.be32(uint32_t(context->BitsPerPixel / 8));
    head.writeTo(stream);
    SaveInfoInit(info);
    info->BitsPerPlane = int16_t(context->BitsPerPixel);
    return InitializeWriteBlock(context, info);
}

short writeKro(_tvk_iostream_* stream, _sv_fileio* context)
{
    _sv_info info;
    if (const short refusal = startRows(stream, context, &info))
        return refusal;
    return WriteUncompressedData(stream, context, info);
}

}  // namespace

short LoadKro(_tvk_iostream_* stream, _ld_fileio* context)
{
    Header h;
    // Two samples per pixel are refused here, though LoadKroBegin takes them.
    if (!readHeader(stream, &h) || h.components == 2)
        return tvkNotRecognised;

    const int highest = h.bits == 8 ? 255 : 65535;
    _ld_info info;
    describe(h, &info);
    // Counts 8 bits per sample even for 16-bit files: three components give 24, and highest tells
    // tvkReadSamples the range in the file.
    info.BitsPerPlane = int16_t(8 * h.components);
    tvkSetFileDepth(int(h.components), highest, &info);
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;

    const RowFeeder rows(context, info);
    return tvkReadSamples(stream, context, &info, highest);
}

// The handle stays null unless all steps succeed, so a failed start needs no LoadKroEnd. The
// stream remains the caller's and must stay open while rows are read.
short LoadKroBegin(_tvk_iostream_* stream, _ld_fileio* context, KroLoadHandle** handle)
{
    *handle = nullptr;
    Header h;
    if (!readHeader(stream, &h))
        return tvkNotRecognised;

    _ld_info info;
    describe(h, &info);
    info.BitsPerPlane = int16_t(h.bits);
    info.ComponentsPerPixel = int16_t(h.components);
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    *handle = new KroLoadHandle{stream, context, size_t(tvkStoredRowBytes(info))};
    return tvkOk;
}

// Rows follow one another from the current file position, so the caller must not move it between
// calls. The row needs room for RowBytes bytes, and 16-bit samples stay big-endian.
short LoadKroRead(KroLoadHandle* handle, unsigned char* row)
{
    const size_t read = fread(row, 1, handle->RowBytes, handle->Stream->File);
    return read == handle->RowBytes ? tvkOk : tvkReadError;
}

// Needs a handle that is not null, unlike SaveKroEnd, and leaves the stream open.
short LoadKroEnd(KroLoadHandle* handle)
{
    ExitReadBlock(handle->Context, 0, 0, nullptr);
    delete handle;
    return tvkOk;
}

short SaveKro(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writeKro);
}

short SaveKroBegin(const char* path, _sv_fileio* context, KroSaveHandle** handle)
{
    *handle = nullptr;
    tvkStreamName name;
    tvkStreamNameSet(&name, path);
    // The unique_ptr frees the handle if the file cannot be created. After that the caller owns
    // it, even when startRows fails, so that SaveKroEnd can close the stream.
    std::unique_ptr<KroSaveHandle> save(new KroSaveHandle{nullptr, context, {}});
    save->Stream = tvkStreamOpen(&name, tvkStreamWrite);
    if (!save->Stream)
        return tvkCannotCreate;
    *handle = save.release();
    return startRows((*handle)->Stream, context, &(*handle)->Info);
}

short SaveKroWrite(KroSaveHandle* handle, const unsigned char* row)
{
    const size_t rowBytes = size_t(handle->Info.BytesPerPlane);
    return fwrite(row, 1, rowBytes, handle->Stream->File) == rowBytes ? tvkOk : tvkWriteError;
}

short SaveKroEnd(KroSaveHandle* handle)
{
    // Accepts the null handle that SaveKroBegin leaves when it cannot create the file.
    if (!handle)
        return tvkOk;
    const std::unique_ptr<KroSaveHandle> save(handle);
    ExitWriteBlock(save->Context);
    // The result of closing is passed on, as buffered bytes may be written at that point. The
    // handle is freed after the stream is closed.
    return tvkStreamClose(save->Stream);
}

void KroGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkTypeGrey, tvkThreeByteTypes, tvkFourByteTypes});
}

extern const FormatRows kroFormats = {
    formatRow("kro", "Kolor Raw Format", "kro")
        .reads(refusingBombs(LoadKro))
        .writes(SaveKro, KroGetFormat)
        .holds(0, HoldsAlpha),
};
