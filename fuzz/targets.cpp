/*
 * Puts an input through the library by way of a file at a path: it is loaded, or its metadata is
 * edited in place, or a bare metadata block is hung on a small picture that is changed, saved and
 * loaded again. The options that vary are drawn from the Choices that the caller hands in. The
 * same draws in the same order therefore repeat a run, and a draw that is added or moved shifts
 * all that follow it. Most results are thrown away, since the calls themselves are the test, while
 * require() ends the process when a promise is broken.
 */
#include "fuzz/targets.h"

#include <chrono>
#include <cstring>

#include "libtvk/api/formats.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/load.h"
#include "libtvk/api/profile.h"
#include "libtvk/api/save.h"
#include "libtvk/core/bitmap/ownedbitmap.h"
#include "libtvk/core/exif/exif.h"
#include "libtvk/edit/edit.h"

namespace {

const char date[] = "2001:02:03 04:05:06";
// A start and an end marker with no picture between them. Callers pass sizeof less 1, which is 4,
// because the array also holds the closing zero of the literal.
const char emptyJpeg[] = "\xFF\xD8\xFF\xD9";

// Unlike assert, this also holds in builds with NDEBUG. The promise is worded so that it completes
// the printed sentence.
void require(bool holds, const char* promise)
{
    if (holds)
        return;
    fprintf(stderr, "SUMMARY: it is not true that %s\n", promise);
    abort();
}

// Outside programs may take minutes, which is no fault. Only time that is spent waiting counts, so that a
// hang of our own is still found.
struct Patience {
    static double secondsIdle()
    {
        const std::chrono::duration<double> now = std::chrono::steady_clock::now().time_since_epoch();
        // Wall time less the processor time of the process is the time spent waiting. If 3 seconds
        // pass and 2.5 of them are computed, this grows by 0.5, so a loop that keeps the processor
        // busy hardly moves it.
        return now.count() - double(clock()) / CLOCKS_PER_SEC;
    }
    static int isOver(int done, int, void* self)
    {
        // Only a call with done at 0 can answer true, however long the wait has been.
        return done == 0 && secondsIdle() > static_cast<Patience*>(self)->end;
    }

    // Set when the object is made, so the 2 idle seconds are shared by all loads that are given
    // the same object.
    double end = secondsIdle() + 2;
};

TVK_LOAD_PARAMS paramsFor(int format, Choices& choices)
{
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Format = int16_t(format);
    params.Flags = tvkLoadComments | tvkLoadTexts | tvkLoadMetadata | tvkLoadJpegQuality;
    if (!choices.oneIn(4))
        params.Flags |= tvkLoadDamaged;
    // Each flag is drawn by itself, so several can come together, and about one run in five has a
    // given one.
    for (const uint32_t flag : {tvkLoadWithoutAlpha, tvkLoadBestIcon, tvkLoadReduced, tvkLoadOnePicture,
                                tvkLoadCoveringPreview, tvkLoadFast, tvkLoadRawPreviewFacts})
        params.Flags |= choices.oneIn(5) ? flag : 0;
    // Asks for a very small picture, so that nearly any input is larger than what is wanted and
    // the ways to reduce it are taken.
    if (params.Flags & tvkLoadReduced) {
        params.UseEmbeddedThumbnail = choices.below(3);
        params.WantedWidth = params.WantedHeight = 8;
    }
    for (uint8_t* const option :
         {&params.CRAWHighResolution, &params.IcoIn32bits, &params.PngComposeWithAlpha,
          &params.PngComposeWithTransparency, &params.PsdNoAlphaForNonLayer, &params.PsdFixAlpha,
          &params.CameraRawAutomaticBalance, &params.FitsMode})
        *option = choices.oneIn(3);
    params.CameraRawHighlight = choices.oneIn(4) ? choices.below(6) : 0;
    params.IccFlags = choices.oneIn(4) ? tvkIccCmykToRgb : 0;
    return params;
}

// What operations and writers rely on.
void checkPicture(const TVK_BITMAP& bitmap)
{
    require(bitmap.Width > 0 && bitmap.Height > 0, "a picture has pixels");
    // -1 is allowed beside the indices 0 to 255 that a palette can have.
    require(bitmap.TransparentIndex >= -1 && bitmap.TransparentIndex < 256, "the transparent index is one");
    if (bitmap.Type == tvkTypePalette)
        require(bitmap.ColorMap && bitmap.ColorUsed > 0 && bitmap.ColorUsed <= 256, "a palette has colours");
}

// Answers the number of pages, or 0.
int load(const char* path, const TVK_LOAD_PARAMS& params)
{
    OwnedBitmap bitmap;
    TVK_FILEINFO info;
    const bool loaded = tvkLoad(path, &bitmap, &params, &info) == tvkOk;
    // Checked both ways: a success without pixels breaks it, and so does a failure that leaves
    // some behind.
    require(loaded == (bitmap.Data != nullptr), "only a load that succeeds gives a picture");
    if (loaded)
        checkPicture(bitmap);
    // Has to be read before the information is freed in the next line.
    const int pages = info.NumberOfImages;
    tvkFileInformationFree(&info);
    return pages;
}

// Only the reading matters here, so the values are dropped. What the calls hand over as memory,
// the maker, each found entry and the table, is freed here.
void readExif(const _tvk_metadatentry* list, Choices& choices)
{
    int x, y;
    EXIFGetOrientation(list, &x);
    EXIFGetDPI(list, &x, &y);
    EXIFGetThumbSize(list, &x, &y);
    tm taken, digitized, modified;
    EXIFGetDate(list, &taken, &digitized, &modified);
    double latitude, longitude;
    EXIFGetGPS(list, &latitude, &longitude);
    unsigned speed;
    EXIFGetISO(list, &speed);
    if (char* maker; EXIFGetMaker(list, &maker))
        free(maker);
    if (_tvk_exiftable* const table = EXIFExtract(list, choices.below(2))) {
        // The limit of 40 bounds the work for a block that claims a very long table, as each entry
        // is searched for in the list anew.
        for (int i = 0; i < std::min(table->Count, 40); ++i)
            free(EXIFSearch(list, table->Entries[i].Group, table->Entries[i].Tag));
        EXIFFree(table);
    }
}

int someRemoveFlags(Choices& choices)
{
    // A bit survives only if both numbers have it, about one time in four, so usually a few of the
    // twelve flags are set: 0xF0F and 0x0FF leave 0x00F. One time in eight everything goes.
    return choices.oneIn(8) ? tvkRemoveEverything : choices.below(0x1000) & choices.below(0x1000);
}

void changeMetadata(_tvk_metadatentry** list, Choices& choices)
{
    EXIFSetOrientation(*list, 1);
    EXIFSetDPI(*list, 300, 300);
    // 70000 is more than the 65535 that 16 bits hold, while 8 fits, so both widths of number are
    // needed.
    EXIFSetImageSize(*list, 70000, 8);
    EXIFSetDate(*list, date, date, date);
    if (choices.oneIn(3))
        EXIFSetColourSpace(*list, choices.oneIn(2));
    if (choices.oneIn(3))
        EXIFRemove(*list, choices.below(0x80));
    // This call and tvkRemoveMetadataEx get the address of the list rather than its head, so the
    // caller's pointer has to be passed through to here.
    if (choices.oneIn(3))
        EXIFRebuildThumbnail(list, emptyJpeg, sizeof emptyJpeg - 1);
    if (choices.oneIn(3))
        tvkRemoveMetadataEx(list, someRemoveFlags(choices));
}

void saveAndLoad(const TVK_BITMAP& bitmap, const char* path, Choices& choices)
{
    const char* const writers[] = {"jpeg", "png", "tiff", "psd", "webp", "bmp", "gif"};
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    // The index is looked up by name, and the same one is used for loading, so the file is read by
    // the format that wrote it.
    params.Format = int16_t(tvkFormatGetIndex(writers[choices.below(std::size(writers))]));
    params.Flags = tvkSaveKeepIcc;
    if (tvkSave(path, &bitmap, &params) == tvkOk)
        load(path, paramsFor(params.Format, choices));
}

// Both editors are given back what they have read.
template <class Set>
void rewriteBlocks(const char* path, short (*get)(const char*, _tvk_metadatentry**), const Set& set)
{
    _tvk_metadatentry* list = nullptr;
    get(path, &list);
    // The block belongs to the list, so the list may be freed only after set has used it. Without
    // such a block, set gets null and 0.
    const _tvk_metadatentry* const iptc = tvkMetadataGetConst(list, tvkMetaIptc);
    set(iptc ? iptc->Data : nullptr, iptc ? iptc->Size : 0);
    tvkFreeMetadata(&list);
}

}  // namespace

void tryReader(const char* path, int format, Choices& choices)
{
    Patience patience;
    TVK_LOAD_PARAMS params = paramsFor(format, choices);
    params.Progress = Patience::isOver;
    params.ProgressData = &patience;
    const int pages = load(path, params);
    if (pages > 1) {
        // Either the last page or a number from 1 to pages. With 3 pages that is 2, or one of 1, 2
        // and 3, and 3 lies past the last index.
        params.ImageWanted = choices.oneIn(2) ? pages - 1 : 1 + choices.below(pages);
        load(path, params);
    }
    if (choices.oneIn(4)) {
        TVK_FILEINFO info;
        tvkFileInformation(path, format, params.Flags, &info);
        tvkFileInformationFree(&info);
    }
}

// All calls change the same file one after another, so each later one meets what the earlier ones
// have written.
void tryJpegEditors(const char* path, Choices& choices)
{
    if (choices.oneIn(3))
        tvkJPEGSetComment(path, choices.oneIn(2) ? "text" : nullptr);
    if (choices.oneIn(3))
        tvkJPEGSetDate(path, date, nullptr, date, choices.oneIn(2) ? 90 : tvkKeepOrientation);
    if (choices.oneIn(3))
        tvkJPEGRotateThumbnail(path, 90);
    if (choices.oneIn(5))
        tvkJPEGSetThumbnail(path, emptyJpeg, sizeof emptyJpeg - 1);
    if (choices.oneIn(3))
        rewriteBlocks(path, tvkJPEGGetIPTC, [&](const void* iptc, int size) {
            // The zero within the text ends the name that precedes the XMP in a JPEG file. The
            // length comes from sizeof, because strlen would stop there and lose the rest.
            const char xmp[] = "http://ns.adobe.com/xap/1.0/\0<x/>";
            tvkJPEGSetIPTC(path, iptc, size, xmp, sizeof xmp - 1, nullptr, 0);
        });
    // The 1 is added so that tvkLosslessUpright itself can be drawn too; the last argument takes
    // any mix of the three lowest bits.
    if (choices.oneIn(3))
        tvkJpegLosslessTransform(path, choices.below(tvkLosslessUpright + 1), choices.below(8));
    // The numbers are not fitted to the picture, so the area may well reach beyond a small one.
    if (choices.oneIn(5))
        tvkJpegLosslessCrop(path, choices.below(20), choices.below(20), 1 + choices.below(20), 5,
                            choices.oneIn(2));
    // Comes last, and every time, because it takes away what the calls above work on.
    tvkMetadataRemove(path, someRemoveFlags(choices));
}

void tryPngEditors(const char* path, Choices& choices)
{
    // Kept short, so that a comment of ordinary length already meets the limit that is passed
    // along.
    char comment[16];
    tvkPNGGetComment(path, comment, sizeof comment);
    if (choices.oneIn(2))
        tvkPNGSetComment(path, choices.oneIn(2) ? "text" : nullptr);
    rewriteBlocks(path, tvkPNGGetIPTC,
                  [&](const void* iptc, int size) { tvkPNGSetIPTC(path, iptc, size, "<x/>", 4); });
}

void tryTiffEditor(const char* path, Choices& choices)
{
    tvkTIFFEditBlocks(path, [&](tvkTiffBlocks& blocks) {
        // The factor is 0, 1 or 2, so a block is emptied, about halved, or made about 3 bytes
        // longer with zeros at its end: 10 bytes become 0, 6 or 13. An empty block can become 1 or
        // 3 bytes long.
        for (std::string* const block : {&blocks.iptc, &blocks.resources, &blocks.xmp})
            block->resize(size_t(choices.below(3)) * (block->size() + 3) / 2);
    });
    tvkTiffBlocks written;
    tvkTIFFGetBlocks(path, &written);
}

void tryBlock(std::string_view block, int type, const char* path, Choices& choices)
{
    const int types[] = {tvkTypeRgb, tvkTypeRgb, tvkTypeRgba, tvkTypeGrey, tvkTypeCmyk};
    OwnedBitmap bitmap;
    // The picture is tiny because the block is what is tested. RGB stands twice in the list and is
    // drawn two times in five.
    require(tvkAllock(&bitmap, types[choices.below(std::size(types))], 4, 9, 5) &&
                tvkMetadataSet(tvkMetadataGet(&bitmap.Metadata, type, true), block.data(), int(block.size())),
            "there is memory");
    // The pixels come from the choices as well, so no unset memory gets into the result and a run
    // can be repeated.
    for (int i = 0; i < bitmap.Height * bitmap.BytesPerLine; ++i)
        bitmap.Data[i] = (unsigned char)choices.below(256);

    readExif(bitmap.Metadata, choices);
    if (type == tvkMetaIcc && !tvkIsSrgb(&bitmap)) {
        OwnedBitmap forScreen;
        if (choices.oneIn(3))
            tvkConvertIccProfile(&bitmap, nullptr, "*srgb", false, choices.oneIn(2), choices.below(4));
        else
            tvkConvertToSrgb(&bitmap, &forScreen);
    }
    tvkRotate(&bitmap, nullptr, 90, nullptr, nullptr, nullptr);
    if (choices.oneIn(2))
        changeMetadata(&bitmap.Metadata, choices);
    // Last, so that the writer gets the block as the conversion, the rotation and the changes have
    // left it.
    saveAndLoad(bitmap, path, choices);
}
