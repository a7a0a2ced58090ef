// Portable Network Graphics. libpng reads the header and whatever is unusual; the image data of ordinary
// files are unpacked here.
#include <algorithm>

#include "libtvk/core/rows/bombs.h"
#include "libtvk/core/rows/palettes.h"
#include "libtvk/core/rows/wholepicture.h"
#include "libtvk/formats/png/data.h"
#include "libtvk/formats/png/filters.h"
#include "libtvk/formats/png/packing.h"
#include "libtvk/formats/png/parts.h"
#include "libtvk/formats/shared/inch.h"

namespace {

struct PngPicture {
    int64_t start, imageData;  // offsets of the PNG file and of its first IDAT chunk
    int64_t lateChunks;        // where to look for chunks behind the image data
    bool repaired;             // converted from the "CgBI" variant
    bool ordinary;             // 8-bit RGB or RGBA that needs no transformation by libpng
    int passes;                // more than one when interlaced
    _ld_info info;
    int paletteKind;  // 0 without a palette
    unsigned char palette[1024];
    PngBytes srgbLevels;  // of pngSrgbLevels

    unsigned char srgbLevel(int level) const  // of 8 bits
    {
        return srgbLevels.empty() ? (unsigned char)level : srgbLevels[level * (srgbLevels.size() - 1) / 255];
    }
};

unsigned char overWhite(int colour, int alpha)
{
    return (unsigned char)(255 - (255 - colour) * alpha / 255);
}

void describePalette(const PngDecoder& decoder, bool onWhite, PngPicture* picture)
{
    png_colorp colours = nullptr;
    png_bytep alphas = nullptr;
    int count = 0, alphaCount = 0;
    png_get_PLTE(decoder.png, decoder.info, &colours, &count);
    png_get_tRNS(decoder.png, decoder.info, &alphas, &alphaCount, nullptr);
    const bool translucent = std::any_of(alphas, alphas + alphaCount, [](int a) { return a > 0 && a < 255; });
    const auto opaque = std::count(alphas, alphas + alphaCount, 255);
    onWhite &= translucent;
    const bool withAlpha = !onWhite && (translucent || alphaCount - opaque > 1);
    picture->paletteKind = withAlpha ? PaletteRgba | PaletteSureAlpha : PaletteRgb;
    unsigned char* entry = picture->palette;
    for (int i = 0; i < count; ++i) {
        const int alpha = i < alphaCount ? alphas[i] : 255;
        const unsigned char rgb[3] = {picture->srgbLevel(colours[i].red),
                                      picture->srgbLevel(colours[i].green),
                                      picture->srgbLevel(colours[i].blue)};
        for (const unsigned char colour : rgb)
            *entry++ = onWhite ? overWhite(colour, alpha) : colour;
        if (withAlpha)
            *entry++ = (unsigned char)alpha;
        if (alpha == 0 && !onWhite && picture->info.TransparentIndex < 0)
            picture->info.TransparentIndex = int16_t(i);
    }
}

void describeResolution(const PngDecoder& decoder, _ld_info* info)
{
    png_uint_32 x, y;
    int unit;
    if (!png_get_pHYs(decoder.png, decoder.info, &x, &y, &unit) || unit != PNG_RESOLUTION_METER)
        return;
    info->Xdpi = int(x * metresPerInch + 0.5);
    info->Ydpi = int(y * metresPerInch + 0.5);
}

void divideByAlpha(png_structp, png_row_infop row, png_bytep pixel)
{
    for (png_uint_32 x = 0; row->channels == 4 && x < row->width; ++x, pixel += 4) {
        const int alpha = pixel[3];
        for (int c = 0; alpha > 0 && c < 3; ++c)
            pixel[c] = (png_byte)std::min((pixel[c] * 255 + alpha / 2) / alpha, 255);
    }
}

// Looks up the colours of a row with 8 or 16 bits a sample, which then has 8.
void makeSrgb(png_structp png, png_row_infop row, png_bytep pixels)
{
    const PngBytes& levels = *static_cast<const PngBytes*>(png_get_user_transform_ptr(png));
    const int size = row->bit_depth / 8,
              colours = row->channels - (row->color_type & PNG_COLOR_MASK_ALPHA ? 1 : 0);
    const png_byte* sample = pixels;
    for (png_uint_32 x = 0; x < row->width; ++x)
        for (int c = 0; c < row->channels; ++c, sample += size)
            *pixels++ =
                c >= colours ? *sample : levels[size == 2 ? size_t(sample[0] << 8 | sample[1]) : *sample];
}

// Sets libpng's transformations: at most 8 bits per sample, and RGBA when there is alpha.
void chooseRows(const PngDecoder& decoder, PngPicture* picture)
{
    const int colour = png_get_color_type(decoder.png, decoder.info);
    const int depth = png_get_bit_depth(decoder.png, decoder.info);
    const bool keyed = png_get_valid(decoder.png, decoder.info, PNG_INFO_tRNS);
    const bool makesSrgb = !picture->srgbLevels.empty() && colour != PNG_COLOR_TYPE_PALETTE;
    if (makesSrgb) {
        png_set_expand_gray_1_2_4_to_8(decoder.png);
        png_set_read_user_transform_fn(decoder.png, makeSrgb);
        png_set_user_transform_info(decoder.png, &picture->srgbLevels, 8, 0);
    } else if (depth == 16) {
        png_set_strip_16(decoder.png);
    }
    // With fewer levels than in the file, a transparent one could not be told from its neighbours.
    const bool keyBecomesAlpha = keyed && (colour == PNG_COLOR_TYPE_RGB ||
                                           (colour == PNG_COLOR_TYPE_GRAY && (depth == 16 || makesSrgb)));
    if (colour == PNG_COLOR_TYPE_GRAY_ALPHA || keyBecomesAlpha)
        png_set_gray_to_rgb(decoder.png);
    if (keyBecomesAlpha)
        png_set_tRNS_to_alpha(decoder.png);
    if (picture->repaired)
        png_set_read_user_transform_fn(decoder.png, divideByAlpha);
    picture->passes = png_set_interlace_handling(decoder.png);
    png_read_update_info(decoder.png, decoder.info);
    picture->ordinary = depth == 8 && picture->passes == 1 && !keyed && !picture->repaired && !makesSrgb &&
                        (colour == PNG_COLOR_TYPE_RGB || colour == PNG_COLOR_TYPE_RGB_ALPHA);
}

void describe(const PngDecoder& decoder, TVK_LOAD_PARAMS* params, PngPicture* picture)
{
    const int colour = png_get_color_type(decoder.png, decoder.info);
    const int depth = png_get_bit_depth(decoder.png, decoder.info);
    _ld_info& info = picture->info;
    LoadInfoInit(&info);
    info.Width = int(png_get_image_width(decoder.png, decoder.info));
    info.Height = int(png_get_image_height(decoder.png, decoder.info));
    info.Compression = CompressionZip;
    info.Flags = picture->repaired ? uint32_t(FlagBgra) : 0;
    describeResolution(decoder, &info);
    png_color_16p key;
    if (colour == PNG_COLOR_TYPE_PALETTE)
        describePalette(decoder, params->PngComposeWithTransparency, picture);
    else if (colour == PNG_COLOR_TYPE_GRAY && depth <= 8 && picture->srgbLevels.empty() &&
             png_get_tRNS(decoder.png, decoder.info, nullptr, nullptr, &key) && key->gray < 1 << depth)
        info.TransparentIndex = int16_t(key->gray);
    if (params->PngComposeWithAlpha && colour & PNG_COLOR_MASK_COLOR)
        params->Flags |= tvkLoadWithoutAlpha;  // the pipeline puts the picture on white

    chooseRows(decoder, picture);
    const int channels = png_get_channels(decoder.png, decoder.info);
    info.BitsPerPlane = int16_t(channels * png_get_bit_depth(decoder.png, decoder.info));
    info.BytesPerPlane = int(png_get_rowbytes(decoder.png, decoder.info));
    if (depth < 16)
        return;
    info.FileWidth = info.Width;
    info.FileHeight = info.Height;
    info.FileBytesPerPlane = 2 * info.BytesPerPlane;
    info.FileBitsPerPlane = depth;
    info.FileNumberOfPlanes = channels;
}

// The fast path without libpng. False when the data are damaged or unusual; no row has been delivered then.
bool readOrdinaryRows(_tvk_iostream_* stream, _ld_fileio* context, PngPicture* picture, RowFeeder* rows)
{
    const size_t rowBytes = size_t(picture->info.BytesPerPlane), height = size_t(picture->info.Height);
    const int pixelBytes = picture->info.BytesPerPlane / picture->info.Width;
    const int64_t size = int64_t((rowBytes + 1) * height);
    static_assert(pngSpareBytes <= tvkPixelsSlack);
    unsigned char* const inBitmap = tvkRoomForStoredRows(context, size);
    const PixelBlock own(inBitmap ? nullptr : tvkPixelsAllock(size + pngSpareBytes));
    unsigned char* const stored = inBitmap ? inBitmap : own.get();
    if (!stored || !pngUnpackImage(stream, &picture->lateChunks, stored, size))
        return false;
    for (size_t y = 0; y < height; ++y)
        if (stored[y * (rowBytes + 1)] >= PngFilterCount)
            return false;
    PngBytes row(rowBytes + pngSpareBytes), above(rowBytes + pngSpareBytes);
    for (size_t y = 0; y < height && !rows->done(); ++y) {
        const unsigned char* const line = &stored[y * (rowBytes + 1)];
        pngUndoFilter(line[0], line + 1, above.data(), row.data(), int(rowBytes), pixelBytes);
        rows->put(row.data(), rowBytes);
        row.swap(above);
    }
    return true;
}

short readInterlacedRows(PngDecoder* decoder, const PngPicture& picture, RowFeeder* rows)
{
    const size_t rowBytes = size_t(picture.info.BytesPerPlane), height = size_t(picture.info.Height);
    const int64_t size = int64_t(rowBytes * height);
    const PixelBlock whole(tvkPixelsAllock(size));
    if (!whole)
        return tvkNoMemory;
    memset(whole.get(), 0, size_t(size));
    const bool complete = decoder->run([&] {
        for (int pass = 0; pass < picture.passes; ++pass)
            for (size_t y = 0; y < height; ++y)
                png_read_row(decoder->png, nullptr, &whole[y * rowBytes]);
    });
    // Even for a damaged file, the first passes give a coarse picture.
    rows->put(whole.get(), size_t(size));
    return complete ? rows->result() : short(tvkReadError);
}

short readStill(_tvk_iostream_* stream, PngDecoder* decoder, _ld_fileio* context, PngPicture* picture)
{
    if (const short stop = InitializeReadBlock(context, &picture->info))
        return stop;
    RowFeeder rows(context, picture->info);
    if (picture->paletteKind)
        rows.setPalette(picture->paletteKind, 8, picture->palette);
    if (picture->ordinary && readOrdinaryRows(stream, context, picture, &rows))
        return rows.result();
    // libpng has read the first chunk's length and type.
    fseeko(stream->File, picture->imageData + 8, SEEK_SET);
    if (picture->passes > 1)
        return readInterlacedRows(decoder, *picture, &rows);
    PngBytes row(size_t(picture->info.BytesPerPlane));
    decoder->run([&] {
        while (!rows.done()) {
            png_read_row(decoder->png, row.data(), nullptr);
            rows.put(row.data(), row.size());
        }
    });
    return rows.result();
}

short readAnimation(_tvk_iostream_* stream, PngDecoder* decoder, _ld_fileio* context, PngPicture* picture)
{
    _ld_info& info = picture->info;
    const int wanted = std::max(context->Params.ImageWanted, 0);
    PixelBlock frame;
    if (context->Bitmap) {
        frame = pngComposeFrame(stream, picture->start, info.Width, info.Height, wanted);
        if (!frame && wanted == 0)
            return readStill(stream, decoder, context, picture);  // the default image
    }
    info.BitsPerPlane = 32;
    info.BytesPerPlane = info.Width * 4;
    info.TransparentIndex = -1;
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    RowFeeder rows(context, info);
    if (frame) {
        const size_t size = size_t(info.BytesPerPlane) * size_t(info.Height);
        for (size_t i = 0; i < size && !picture->srgbLevels.empty(); ++i)
            frame[i] = i % 4 == 3 ? frame[i] : picture->srgbLevel(frame[i]);
        rows.put(frame.get(), size);
    }
    return rows.result();
}

// The picture, or the wanted frame of an animation.
short readPicture(_tvk_iostream_* stream, PngDecoder* decoder, _ld_fileio* context, const char* formatName,
                  PngPicture* picture)
{
    const bool wantsStill = formatName || context->Params.WantedWidth > 0;
    const int frames = wantsStill ? 1 : pngCountFrames(stream, picture->start);
    const bool showsPasses = !formatName && frames < 2 && picture->passes > 1;
    snprintf(picture->info.Description, sizeof picture->info.Description, "%s%s",
             formatName ? formatName : "Portable Network Graphics", showsPasses ? " (Interlaced)" : "");
    if (frames < 2)
        return readStill(stream, decoder, context, picture);
    context->NumberOfImages = frames;
    return readAnimation(stream, decoder, context, picture);
}

// Returns 0 when there is a PNG signature at the stream's position.
short checkSignature(_tvk_iostream_* stream)
{
    unsigned char bytes[pngSignatureSize];
    const size_t there = fread(bytes, 1, sizeof bytes, stream->File);
    if (there == 0)
        return tvkReadError;
    return there < sizeof bytes || memcmp(bytes, pngSignature, sizeof bytes) ? tvkNotRecognised : tvkOk;
}

short LoadPng(_tvk_iostream_* stream, _ld_fileio* context)
{
    return LoadPngData(stream, context, nullptr);
}

}  // namespace

short LoadPngData(_tvk_iostream_* stream, _ld_fileio* context, const char* formatName, int repaired)
{
    PngPicture picture = {};
    picture.repaired = repaired;
    picture.start = ftello(stream->File);
    if (const short refusal = checkSignature(stream))
        return refusal;
    fseeko(stream->File, picture.start, SEEK_SET);
    PngDecoder decoder(stream);
    if (!decoder.ready())
        return tvkNoMemory;
    if (!decoder.run([&] { png_read_info(decoder.png, decoder.info); })) {
        const bool phoneVariant = !repaired && png_get_io_chunk_type(decoder.png) == be32Of("CgBI");
        return phoneVariant ? pngLoadPhoneVariant(stream, picture.start, context, formatName)
                            : short(tvkNotRecognised);
    }
    picture.imageData = picture.lateChunks = ftello(stream->File) - 8;
    pngAddMetadata(stream, picture.start, decoder, context);
    if (!repaired)
        picture.srgbLevels = pngSrgbLevels(decoder);
    if (!decoder.run([&] { describe(decoder, &context->Params, &picture); }))
        return tvkReadError;
    if (const short refusal = tvkCheckForBomb(context, picture.info, stream->Size))
        return refusal;

    const short result = readPicture(stream, &decoder, context, formatName, &picture);
    if (context->Params.Flags & tvkLoadMetadata)
        pngAddLateMetadata(stream, picture.lateChunks, context);
    return result;
}

extern const FormatRows pngFormats = {
    formatRow("png", "Portable Network Graphics", "png,apng")
        .reads(LoadPng)
        .looksBeside(pngBeside)
        .writes(SavePng, PngGetFormat)
        .holds((tvkPartsMetadata & ~tvkPartIptc) | tvkPartTexts, HoldsIndex | HoldsPaletteAlpha | HoldsAlpha)
        .holdsProfilesIf(pngTakesProfile)
        .byContent(),
};
