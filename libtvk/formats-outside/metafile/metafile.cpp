// Windows metafiles, rendered on white at 96 dpi: 16-bit ones by wmf2gd, enhanced ones by emf2svg-conv and
// rsvg-convert. An enhanced metafile that holds only a bitmap needs no external program.
#include <algorithm>
#include <cmath>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/formats-outside/metafile/emf.h"
#include "libtvk/formats-outside/shared/gunzip.h"
#include "libtvk/formats-outside/shared/host.h"
#include "libtvk/formats-outside/shared/onwhite.h"
#include "libtvk/formats/gif/gif.h"

namespace {

const int screenDpi = 96;
const char *const wmfProgram = "wmf2gd", *const emfProgram = "emf2svg-conv",
                  *const svgProgram = "rsvg-convert";
// Stands in if the programs for a metafile's kind are missing; its picture is read as a GIF.
const char* const lastResort = "wmftogif";

struct Size {
    int64_t width = 0, height = 0;
};

struct Header {
    // The names in loadMetafile are in the same order.
    enum Kind { Enhanced, Plain, Placeable } kind;
    Size size;  // in pixels; unknown for a plain metafile
    // Enhanced metafiles: the origin of the frame, relative to the bounding box of the drawing.
    int64_t frameX = 0, frameY = 0;
};

// Rounds to the nearest integer. The limit keeps later products of sizes within 64 bits, whatever
// the 32-bit fields of a file hold. The divisor must not be 0, which both callers check
// beforehand.
int64_t scaled(int64_t value, int64_t factor, int64_t divisor)
{
    const double largest = 1e9;
    return llround(std::clamp(double(value) * double(factor) / double(divisor), -largest, largest));
}

// Reads the bounds at 8, the frame at 24 in hundredths of a millimetre, and the device's size at
// 72 in pixels and at 80 in millimetres. Needs at least emfHeaderSize bytes, which readHeader
// checks. A frame without area is refused.
bool readEnhancedHeader(ByteReader& in, Header* h)
{
    const auto field = [&](size_t place) { return int64_t(int32_t(in.at(place).le32())); };
    if (field(0) != EmfHeader || field(4) < emfHeaderSize || uint64_t(field(4)) > in.size() ||
        field(80) <= 0 || field(84) <= 0)
        return false;
    // A frame 5080 wide on a device of 1920 pixels and 508 mm has 5080 * 1920 / (508 * 100) = 192
    // pixels.
    const auto pixels = [&](int64_t hundredths, size_t axis) {
        return scaled(hundredths, field(72 + 4 * axis), field(80 + 4 * axis) * 100);
    };
    *h = {Header::Enhanced,
          {pixels(field(32) - field(24), 0), pixels(field(36) - field(28), 1)},
          pixels(field(24), 0) - field(8),
          pixels(field(28), 1) - field(12)};
    return h->size.width > 0 && h->size.height > 0;
}

// The corners may come in either order, so distances count without their sign. A resolution of 0
// is refused because it becomes a divisor below.
bool readPlaceableHeader(ByteReader& in, Header* h)
{
    const int left = int16_t(in.at(6).le16()), top = int16_t(in.le16());
    const int right = int16_t(in.le16()), bottom = int16_t(in.le16()), unitsPerInch = in.le16();
    if (in.cut() || unitsPerInch == 0 || left == right || top == bottom)
        return false;
    // 1440 units at 1440 per inch become 2540 hundredths of a millimetre, and 2540 * 96 * 100 /
    // 254 / 1000 = 96 pixels. Tiny drawings keep at least one pixel.
    const auto pixels = [&](int units) {
        return std::max<int64_t>(scaled(std::abs(units), 2540, unitsPerInch) * screenDpi * 100 / 254 / 1000,
                                 1);
    };
    *h = {Header::Placeable, {pixels(right - left), pixels(bottom - top)}};
    return true;
}

// The kind is judged by content and not by the file's extension. Plain metafiles have no
// signature: their type must be 1 or 2 and their header 9 words long.
bool readHeader(const uint8_t* data, size_t size, Header* h)
{
    ByteReader in(data, size);
    if (size >= emfHeaderSize && in.at(40).accept(" EMF"))
        return readEnhancedHeader(in, h);
    if (in.at(0).le32() == 0x9AC6CDD7)
        return readPlaceableHeader(in, h);
    const int type = in.at(0).le16(), headerWords = in.le16();
    *h = {Header::Plain, {}};
    return (type == 1 || type == 2) && headerWords == 9;
}

// Brings the longer side down to 6000 and keeps the proportions. 12000 x 3000 becomes 6000 x 1500.
// For 3000 x 12000 the first way would give a height of 24000, so the second one gives 1500 x
// 6000. Both sides must be above 0.
Size MetafileSize(Size size)
{
    const int64_t longest = 6000;
    if (size.width <= longest && size.height <= longest)
        return size;
    if (const int64_t height = size.height * longest / size.width; height <= longest)
        return {longest, std::max<int64_t>(height, 1)};
    return {std::max<int64_t>(size.width * longest / size.height, 1), longest};
}

// A thumbnail is rendered at three times its size, and reduced afterwards.
Size drawingSize(Size own, const TVK_LOAD_PARAMS& params)
{
    if (!(params.Flags & tvkLoadReduced) || params.WantedWidth <= 0 || params.WantedHeight <= 0)
        return own;
    // A drawing of 3000 x 2000 with 150 x 100 wanted is fitted by height to 150 x 100, and then
    // rendered at 450 x 300.
    const Size fitted = params.WantedHeight < own.height
                            ? Size{own.width * params.WantedHeight / own.height, params.WantedHeight}
                            : Size{params.WantedWidth, params.WantedWidth * own.height / own.width};
    // The division can leave a very narrow drawing with a side of 0, hence the lower limit.
    const Size thrice = {3 * std::max<int64_t>(fitted.width, 1), 3 * std::max<int64_t>(fitted.height, 1)};
    return thrice.width < own.width && thrice.height < own.height ? thrice : own;
}

// The program closes each path once more than the metafile does, and so draws a line from the end of an open
// curve to its start. Filled paths are closed anyway. The "Z" of pies and chords is their only one: they have
// two blanks before the end of their element.
void openStrokedPaths(std::string* svg)
{
    for (size_t at = 0, end; (at = svg->find("Z \" stroke=", at)) != svg->npos; at = end) {
        end = svg->find("/>", at);
        // A blank in place of the letter keeps the length, so the places found remain valid. If
        // end is npos, the next search finds nothing and the loop ends.
        if (end != svg->npos && svg->compare(end - 2, 2, "  ") != 0)
            (*svg)[at] = ' ';
    }
}

// The generated SVG has the size of the drawing's bounds, less a pixel. Rewrites its root element to show the
// metafile's frame at the wanted size.
bool writeFramed(const ExchangeFolder& folder, const Header& h, Size size)
{
    const OwnedStream drawing = folder.open("drawing.svg");
    if (!drawing)
        return false;
    const ByteReader in(drawing.get());
    std::string text(in.data(), in.data() + in.size());
    // If the root is missing, the later searches start at npos and find nothing either, so testing
    // end is enough. Attributes before the width stay as they are; the rest of the tag is
    // replaced.
    const size_t root = text.find("<svg "), first = text.find(" width=", root), end = text.find('>', root);
    if (end == text.npos || first > end)
        return false;
    using std::to_string;
    text.replace(first, end - first,
                 " width='" + to_string(size.width) + "' height='" + to_string(size.height) + "' viewBox='" +
                     to_string(h.frameX) + ' ' + to_string(h.frameY) + ' ' + to_string(h.size.width) + ' ' +
                     to_string(h.size.height) + "' preserveAspectRatio='none'");
    openStrokedPaths(&text);
    return folder.write("framed.svg", text.data(), text.size());
}

int canDrawEnhanced()
{
    return Program(emfProgram).exists() && Program(svgProgram).exists();
}

// Renders the folder's file "source" to its file "picture".
short drawAsPng(const ExchangeFolder& folder, const Header& h, Size size, _ld_fileio* context)
{
    const std::string source = folder.file("source"), picture = folder.file("picture");
    // One program draws these directly. For a plain metafile the size is 0, and the program is
    // left to choose it.
    if (h.kind != Header::Enhanced) {
        std::vector<std::string> arguments = {"-o", picture, source};
        if (size.width > 0)
            arguments.insert(arguments.begin(), {"--maxwidth=" + std::to_string(size.width),
                                                 "--maxheight=" + std::to_string(size.height), "--maxsize"});
        return tvkRunFor(context, Program(wmfProgram), arguments, folder);
    }
    // Enhanced metafiles take two programs: the first makes an SVG, writeFramed sets its frame and
    // size, and the second turns it into a picture on white.
    if (const short failure =
            tvkRunFor(context, Program(emfProgram), {"-i", source, "-o", folder.file("drawing.svg")}, folder))
        return failure;
    if (!writeFramed(folder, h, size))
        return tvkCorrupt;
    return tvkRunFor(context, Program(svgProgram), {"-b", "white", "-o", picture, folder.file("framed.svg")},
                     folder);
}

void setFileSize(_ld_info* info, Size size)
{
    info->Width = info->FileWidth = int(size.width);
    info->Height = info->FileHeight = int(size.height);
    info->BitsPerPlane = 24;
    info->FileNumberOfPlanes = 3;
    info->FileBytesPerPlane = tvkPaddedBytes(size.width, 24, 4);
}

// If the header tells the size, a request without a bitmap is answered before any program runs. A
// plain metafile has to be drawn even for that, and its wanted size stays 0 x 0.
short draw(const uint8_t* data, size_t size, const Header& h, _ld_fileio* context, _ld_info* info)
{
    const bool hasOwnProgram = h.kind == Header::Enhanced ? canDrawEnhanced() : Program(wmfProgram).exists();
    if (!hasOwnProgram && !Program(lastResort).exists())
        return tvkDecline(context, "Metafile: No program to draw it !");
    // The programs silently skip records that they do not support.
    context->PictureFlags |= tvkPictureFiner | tvkPictureHoldsMore;
    Size wanted;
    if (h.kind != Header::Plain) {
        const Size own = MetafileSize(h.size);
        setFileSize(info, own);
        if (!context->Bitmap)
            return InitializeReadBlock(context, info);
        wanted = drawingSize(own, context->Params);
        if (wanted.width * wanted.height * 4 > tvkMemoryLimit)
            return tvkNoMemory;
    }

    const ExchangeFolder folder;
    if (!folder.write("source", data, size))
        return tvkCannotOpen;
    const short outcome = hasOwnProgram ? drawAsPng(folder, h, wanted, context)
                                        : tvkRunFor(context, Program(lastResort),
                                                    {folder.file("source"), folder.file("picture")}, folder);
    if (outcome == tvkStopped)
        return outcome;
    // A failed program may still have left a usable picture, so loading is tried unless the user
    // or caller stopped it. If loading works, the result is a read error instead of success.
    const short result = tvkLoadOnWhite(context, info, [&](_ld_fileio* inner) {
        if (hasOwnProgram)
            return tvkLoadPngIn(folder, "picture", inner, info->Description);
        const OwnedStream gif = folder.open("picture");
        return gif ? LoadGifData(gif.get(), inner, info->Description, 0) : short(tvkReadError);
    });
    return result == tvkOk && outcome != tvkOk ? short(tvkReadError) : result;
}

short loadEnhanced(const JoinedEmf& emf, const Header& h, _ld_fileio* context, _ld_info* info)
{
    if (emf.isOnlyPlus)
        return tvkDecline(context, "EMF: EMF+ records are not supported !");
    ByteReader in(emf.file.data(), emf.file.size());
    Dib bitmap;
    // The bitmap can stand for the whole drawing if it covers the frame exactly, from the origin
    // on. Otherwise the programs have to draw the file. The offset applies to emf.file, not to the
    // input data.
    if (!emf.isOnlyBitmap || h.frameX || h.frameY || !bitmap.read(in.at(emf.bitmapPlace)) ||
        bitmap.bits == 32 || bitmap.width != h.size.width || bitmap.height != h.size.height)
        return draw(emf.file.data(), emf.file.size(), h, context, info);
    setFileSize(info, h.size);
    if (!context->Bitmap)
        return InitializeReadBlock(context, info);
    return tvkLoadOnWhite(context, info, [&](_ld_fileio* inner) {
        // The bitmap's own format is described apart, as info already holds the 24-bit result on
        // white.
        _ld_info stored = tvkInfoNamed(info->Description);
        return bitmap.load(inner, &stored);
    });
}

short loadMetafile(const uint8_t* data, size_t size, _ld_fileio* context)
{
    static const char* const names[] = {"Windows Enhanced metafile", "Windows metafile",
                                        "Windows Placeable metafile"};
    Header h;
    if (!readHeader(data, size, &h))
        return tvkNotRecognised;
    _ld_info info = tvkInfoNamed(names[h.kind]);
    info.Xdpi = info.Ydpi = screenDpi;
    if (h.kind != Header::Enhanced)
        return draw(data, size, h, context, &info);
    // Joining comes before any drawing, so the programs get the prepared file as well.
    const JoinedEmf emf(data, size);
    const short result = loadEnhanced(emf, h, context, &info);
    // A truncated file delivers what could be drawn, but not as a success.
    return result == tvkOk && emf.isCut ? short(tvkReadError) : result;
}

short LoadWmf(_tvk_iostream_* stream, _ld_fileio* context)
{
    const ByteReader file(stream);
    return loadMetafile(file.data(), file.size(), context);
}

short LoadWmz(_tvk_iostream_* stream, _ld_fileio* context)
{
    const ByteReader packed(stream);
    ByteWriter file;
    const int64_t largestDrawing = tvkMemoryLimit / 16;  // several files are read at once
    if (const short failure = tvkGunzip(packed, largestDrawing, &file))
        return failure;
    return loadMetafile(file.data(), file.size(), context);
}

int InitWmf()
{
    return Program(wmfProgram).exists() || Program(lastResort).exists();
}

void EmfGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkThreeByteTypes, tvkTypePalette, tvkTypeGrey, tvkTypeBit});
}

}  // namespace

// Without extern, a constant at namespace level would have internal linkage and be invisible to
// other sources. The emf row has no condition, because saving and loading a lone bitmap work
// without the programs.
extern const FormatRows metafileFormats = {
    formatRow("wmf", "Windows & Aldus Metafile", "wmf").reads(LoadWmf).onlyIf(InitWmf),
    formatRow("emf", "Windows Enhanced Metafile", "emf").reads(LoadWmf).writes(SaveEmf, EmfGetFormat),
    formatRow("wmz", "Windows Compressed Metafile", "wmz").reads(LoadWmz).onlyIf(InitWmf),
    formatRow("emz", "Windows Comp. Enhanced Metafile", "emz").reads(LoadWmz).onlyIf(canDrawEnhanced),
};
