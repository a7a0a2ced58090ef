// Reads Photo CD, DDS, Kodak DC120 and Prism files through libraries and programs that the user has put into
// the plug-in folder.
#include <algorithm>

#include "libtvk/api/library.h"
#include "libtvk/formats-outside/hosts/handle.h"
#include "libtvk/formats-outside/hosts/hosts.h"
#include "libtvk/formats-outside/shared/host.h"
#include "libtvk/formats-special/shared/stretch.h"
#include "libtvk/formats/bmp/dib.h"
#include "plugins/interfaces/importers.h"

namespace {

// ---- Photo CD ----

struct PcdFunctions : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(PCDopen)
    TVK_FUNCTION(PCDsetResolution)
    TVK_FUNCTION(PCDsetFormat)
    TVK_FUNCTION(PCDgetRotation)
    TVK_FUNCTION(PCDloadImage)
    TVK_FUNCTION(PCDclose)
};

// Computes the size of the picture from the resolution step and the rotation, and lets the library
// decode only when there is a bitmap to fill.
short LoadPcdWithLib(const PcdFunctions& library, const char* path, _ld_fileio* context)
{
    void* file = nullptr;
    if (library.PCDopen(path, &file))
        return tvkNotRecognised;
    // From here on, every return closes the file.
    const AtEnd release([&] { library.PCDclose(file); });
    const int base = context->Params.PcdBase, usualStep = 3, fullStep = 5;
    const bool isThumbnail = context->Params.Flags & tvkLoadReduced;
    // A base of 0 to 5 becomes step 1 to 6; anything larger falls back to step 3. Thumbnails take
    // step 1 whatever the base is.
    const int step = isThumbnail ? 1 : base <= 5 ? base + 1 : usualStep;
    int rotation = 0;
    library.PCDsetResolution(file, step);
    library.PCDsetFormat(file, pcdBitmapFormat);
    library.PCDgetRotation(file, &rotation);

    // Each step doubles both sides: step 3 gives 768 x 512 pixels, step 5 gives 3072 x 2048.
    // Upright pictures have the two sides exchanged.
    const int across = rotation & pcdUpright ? 64 : 96, down = rotation & pcdUpright ? 96 : 64;
    _ld_info info = tvkInfoNamed("Kodak Photo CD");
    info.Width = across << step;
    info.Height = down << step;
    info.BitsPerPlane = 24;
    // For a thumbnail, the size of the picture at step 5 is reported as that of the file.
    if (isThumbnail) {
        info.FileWidth = across << fullStep;
        info.FileHeight = down << fullStep;
        info.FileNumberOfPlanes = 3;
        info.FileBytesPerPlane = 3 * info.FileWidth;
    }
    if (step < fullStep)
        context->PictureFlags |= tvkPictureHoldsMore;
    // Without a bitmap only the size and format are passed on, and nothing is decoded.
    if (!context->Bitmap)
        return InitializeReadBlock(context, &info);
    OwnedHandle picture;
    const int failure = library.PCDloadImage(file, nullptr, &picture.handle);
    ByteReader in = picture.bytes();
    Dib bitmap;
    // The size was computed and not taken from the library's bitmap, so the two must agree before
    // the rows are loaded with this info.
    if (failure || !bitmap.read(in) || bitmap.bits != 24 || bitmap.width != info.Width ||
        bitmap.height != info.Height)
        return tvkCorrupt;
    return bitmap.load(context, &info);
}

// The built-in reader is used only when the library or the path is missing. Once the library has
// been tried, its result is final.
short loadPcd(const tvkLoadFunction& own, _tvk_iostream_* stream, _ld_fileio* context)
{
    const Plugin<PcdFunctions> library("pcdlib32");
    return library && *stream->Path ? LoadPcdWithLib(library, stream->Path, context) : own(stream, context);
}

// ---- DDS ----

Program texconv()
{
    return Program((std::string(tvkPluginsGetPathname()) + "texconv").c_str());
}

short DdsConvertWithTexconv(_ld_fileio* context)
{
    const ExchangeFolder folder;
    Program program = texconv();
    // The name without its folders is needed to find the result, which texconv names after its
    // source: "a.dds" becomes "a.png" in the exchange folder. Without a slash, npos + 1 is 0 and
    // the whole text is kept.
    const std::string source = program.letRead(context->Stream), name = source.substr(source.rfind('/') + 1);
    if (const short failure =
            tvkRunFor(context, program,
                      {"-ft", "png", "-f", "R8G8B8A8_UNORM", "-y", "-o", folder.path(), source}, folder))
        return failure;
    const short result =
        tvkLoadPngIn(folder, (name.substr(0, name.rfind('.')) + ".png").c_str(), context, "DDS");
    if (result == tvkOk)
        context->PictureFlags |= tvkPictureHoldsMore;  // only the first surface is converted
    return result;
}

short loadDds(const tvkLoadFunction& own, _tvk_iostream_* stream, _ld_fileio* context)
{
    // The four characters that name the coding stand at byte 84 of a DDS file, so 88 bytes are
    // enough to decide.
    const size_t codingPlace = 84;
    ByteReader head(stream, codingPlace + 4);
    const bool isNewCoding =
        head.accept("DDS ") && (head.at(codingPlace).accept("DX10") || head.accept("BC5U"));
    // The program is used only for the first picture, and not when the main picture is asked for
    // explicitly. If it fails, the built-in reader gets its turn, but success and a stop by the
    // user are final.
    if (isNewCoding && *stream->Path && !(context->Params.Flags & tvkLoadMainPicture) &&
        context->Params.ImageWanted == 0)
        if (const short result = DdsConvertWithTexconv(context); result <= tvkOk || result == tvkStopped)
            return result;
    // Reading the head has moved the position in the file, and the built-in reader starts from the
    // beginning.
    rewind(stream->File);
    return own(stream, context);
}

// ---- Kodak DC120 ----

struct CameraFunctions : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(DCOpenDriver)
    TVK_FUNCTION(DCOpenCamera)
    TVK_FUNCTION(DCGetNativeCameraType)
    TVK_FUNCTION(DCGetNativePictInfo)
    TVK_FUNCTION(DCProcNativePicture)
    TVK_FUNCTION(DCCloseCamera)
    TVK_FUNCTION(DCCloseDriver)
};

// Opens the driver, then the camera that needs it, and treats the file in memory as a picture of
// that camera. The two guards run in reverse order, so the camera is closed before its driver.
short loadKdc(const tvkLoadFunction& own, _tvk_iostream_* stream, _ld_fileio* context)
{
    const Plugin<CameraFunctions> library("dc120");
    if (!library)
        return own(stream, context);
    DCDriver driver = {sizeof driver, {}};
    DCCamera camera = {};
    if (library.DCOpenDriver(&driver, &camera.Driver))
        return tvkNotRecognised;
    const AtEnd closeDriver([&] { library.DCCloseDriver(camera.Driver); });
    if (library.DCOpenCamera(&camera))
        return tvkNotRecognised;
    const AtEnd closeCamera([&] { library.DCCloseCamera(&camera); });

    // The buffer below only points into these bytes, so the reader must remain until the picture
    // is processed.
    const ByteReader in(stream);
    const DCBuffer file = {in.size(), const_cast<uint8_t*>(in.data())};
    DCPictInfo picture = {};
    int type = 0, status = 0;
    library.DCGetNativeCameraType(&camera, &file, &type);
    if (library.DCGetNativePictInfo(&camera, &file, 0, &picture, 0))
        return tvkNotRecognised;
    _ld_info info = tvkInfoNamed("Kodak DC120 Digital Camera");
    info.Width = picture.Width;
    // One block holds the whole picture, because the library writes all rows in a single call. It
    // delivers them from the bottom up and with blue first, as the next lines declare.
    info.Height = info.RowsPerBlock = picture.Height;
    info.Origin = OriginBottom;
    info.Flags = FlagBgr;
    info.BitsPerPlane = 24;
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    // The buffer exists only after InitializeReadBlock, and BytesPerPlane is the length of one of
    // its rows. Multiplying as size_t avoids an overflow of int.
    DCBuffer rows = {size_t(info.BytesPerPlane) * size_t(info.Height), info.Buffer};
    if (library.DCProcNativePicture(&camera, &picture, &file, &rows, &status))
        return tvkReadError;
    return ReadBlock(context, -1, -1, info.Height);
}

// ---- Prism ----

struct PrismFunctions : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(LoadCPA)
    TVK_FUNCTION(ReleaseMemory)
};

typedef const int16_t* const* PrismPlane;

// Writes one plane as 8-bit rows. A single missing row refuses the plane before any of it is
// delivered.
short deliverPlane(PrismPlane rows, int plane, bool hasByteSamples, _ld_fileio* context, const _ld_info& info)
{
    if (!rows || std::count(rows, rows + info.Height, nullptr))
        return tvkReadError;
    Stretch stretch;
    // The range must be known from all samples of the plane before the first one can be converted,
    // hence two passes. Each plane gets a range of its own.
    for (int y = 0; y < info.Height; ++y)
        std::for_each(rows[y], rows[y] + info.Width, [&](int16_t sample) { stretch.include(sample); });
    for (int y = 0; y < info.Height; ++y) {
        for (int x = 0; x < info.Width; ++x)
            info.Buffer[x] = hasByteSamples ? uint8_t(rows[y][x]) : stretch.level(rows[y][x]);
        if (const short stop = ReadBlock(context, plane, y, 1))
            return stop;
    }
    return tvkOk;
}

// Here the built-in reader comes first, and the library is tried only after it has failed. If the
// library can't help either, the caller gets the built-in reader's result.
short LoadCpaWithLib(const tvkLoadFunction& own, _tvk_iostream_* stream, _ld_fileio* context)
{
    const short ownResult = own(stream, context);
    if (ownResult <= tvkOk || ownResult == tvkStopped || !*stream->Path)
        return ownResult;
    const Plugin<PrismFunctions> library("cpa");
    if (!library)
        return ownResult;
    CpaRecord first = {}, second = {};
    int value = 0, width = 0, height = 0, kind = 0, planes = 0, error = 0;
    void* rows = nullptr;
    library.LoadCPA(stream->Path, &first, &second, &value, &width, &height, &kind, &rows, &planes, &error);
    if (error || !rows)
        return ownResult;
    // The library needs the same size, kind and number of planes to release the rows as it
    // reported for them, so these variables must not be changed.
    const AtEnd release([&] { library.ReleaseMemory(width, height, kind, rows, planes); });

    // Further planes are left out, and the flag tells that the file holds more: of 6 planes, 4 are
    // loaded.
    const int mostPlanes = 4;
    if (planes > mostPlanes)
        context->PictureFlags |= tvkPictureHoldsMore;
    Raster raster("PRISM", width, height, 8, std::min(planes, mostPlanes),
                  planes > 1 ? uint32_t(FlagSeparatePlanes) : 0);
    if (kind != cpaByteSamples)
        raster.setFileDepth(16);
    short result = InitializeReadBlock(context, &raster);
    // With several planes, rows points to a list of planes, each of which is a list of row
    // pointers. With one plane, it is that list of row pointers itself.
    for (int plane = 0; result == tvkOk && plane < raster.NumberOfPlanes; ++plane)
        result = deliverPlane(
            planes > 1 ? static_cast<const PrismPlane*>(rows)[plane] : static_cast<PrismPlane>(rows), plane,
            kind == cpaByteSamples, context, raster);
    return result;
}

// Wraps the row's reader. The external reader also gets files without the row's signature; the built-in one
// still does not.
void putBefore(_tvk_format& row, short (*outside)(const tvkLoadFunction&, _tvk_iostream_*, _ld_fileio*))
{
    // The row is copied before it is changed below. With a reference, plain.Load would be the new
    // reader, which would call itself without end.
    const tvkLoadFunction own = [plain = row](_tvk_iostream_* stream, _ld_fileio* context) {
        const size_t end = plain.SignatureOffset + plain.Signature.size();
        ByteReader head(stream, end);
        const uint8_t* const mark = head.at(plain.SignatureOffset).take(plain.Signature.size());
        rewind(stream->File);
        // A row without a signature at offset 0 suits any file. A file too short to contain the
        // signature yields a null mark and is refused.
        const bool suits =
            end == 0 || (mark && !memcmp(mark, plain.Signature.data(), plain.Signature.size()));
        return suits ? plain.Load(stream, context) : short(tvkNotRecognised);
    };
    // Cleared so that the table no longer holds back files without it; the copy in own still has
    // it for the built-in reader.
    row.Signature = {};
    row.reads([=](_tvk_iostream_* stream, _ld_fileio* context) { return outside(own, stream, context); });
}

}  // namespace

// Looks for each helper once, when the table is built. A row whose helper is absent keeps its
// reader and its signature.
void tvkAddOutsideReaders(FormatRows& table)
{
    for (_tvk_format& row : table) {
        const std::string_view name = row.Name;
        if (name == "pcd" && tvkHasPlugin("pcdlib32"))
            putBefore(row, loadPcd);
        else if (name == "dds" && texconv().exists())
            putBefore(row, loadDds);
        else if (name == "kdc" && tvkHasPlugin("dc120"))
            putBefore(row, loadKdc);
        else if (name == "cpa" && tvkHasPlugin("cpa"))
            putBefore(row, LoadCpaWithLib);
    }
}
