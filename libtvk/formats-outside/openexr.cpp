// OpenEXR through the library's C functions. These open the file themselves and allocate memory for whatever
// size it declares, so the header is checked here first. The picture is the display window; the file's pixels
// cover the data window, which may differ from it in size and position.
#include <ImfCRgbaFile.h>

#include <algorithm>
#include <cmath>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/process/runtimelibrary.h"

namespace {

struct Functions : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(ImfOpenInputFile)
    TVK_FUNCTION(ImfCloseInputFile)
    TVK_FUNCTION(ImfInputHeader)
    TVK_FUNCTION(ImfHeaderDataWindow)
    TVK_FUNCTION(ImfInputChannels)
    TVK_FUNCTION(ImfInputSetFrameBuffer)
    TVK_FUNCTION(ImfInputReadPixels)
    TVK_FUNCTION(ImfHalfToFloatArray)
};

RuntimeLibrary<Functions> openExr("IlmImf");

// Empty by default, so a file without a data window is refused by fitsMemory. With 64-bit sides,
// width() and height() can hold the span between any two 32-bit coordinates.
struct Window {
    int64_t left = 0, top = 0, right = -1, bottom = -1;  // right and bottom are inclusive

    int64_t width() const { return right - left + 1; }
    int64_t height() const { return bottom - top + 1; }
};

struct Header {
    Window display, data;
    // A single pixel, so that files without tiles pass fitsMemory.
    Window tile = {0, 0, 0, 0};
    bool hasParts = false;  // a multi-part file; only the first part is read
    int previewWidth = 0, previewHeight = 0;
    // Points into the reader's data, so the reader in LoadExr must live until the preview is
    // delivered.
    const uint8_t* preview = nullptr;  // red, green, blue and alpha
};

// Null if the text has no terminating zero.
const char* readText(ByteReader& in)
{
    const char* const text = reinterpret_cast<const char*>(in.data());
    // Without a terminating zero, length is all that is left, and skipping one byte more marks the
    // reader as cut.
    const size_t length = strnlen(text, in.left());
    in.skip(length + 1);
    return in.cut() ? nullptr : text;
}

Window readWindow(ByteReader& in)
{
    Window window;
    for (int64_t* side : {&window.left, &window.top, &window.right, &window.bottom})
        *side = int32_t(in.le32());
    return window;
}

void readPreview(ByteReader& in, Header* header)
{
    const uint32_t width = in.le32(), height = in.le32();
    // Dividing avoids an overflow of width * height * 4. A preview of 100 x 50 needs 20000 bytes,
    // and 20000 / 4 / 100 = 50 just suffices. An empty or short preview is ignored here and does
    // not refuse the file.
    if (width == 0 || height == 0 || in.left() / 4 / width < height)
        return;
    header->previewWidth = int(width);
    header->previewHeight = int(height);
    header->preview = in.data();
}

// The library reads an attribute by its type and ignores its stated size. If the two disagree, it would go on
// to parse other attributes than those checked here, possibly with sizes of gigabytes.
bool hasSizeOfItsType(std::string_view type, ByteReader value)
{
    // Sizes in bytes: a box2i has four 32-bit sides, which make 16, and a tiledesc has two 32-bit
    // sizes and a mode byte, which make 9.
    static const std::pair<std::string_view, size_t> sizes[] = {{"box2f", 16},
                                                                {"box2i", 16},
                                                                {"chromaticities", 32},
                                                                {"compression", 1},
                                                                {"deepImageState", 1},
                                                                {"double", 8},
                                                                {"envmap", 1},
                                                                {"float", 4},
                                                                {"int", 4},
                                                                {"keycode", 28},
                                                                {"lineOrder", 1},
                                                                {"m33d", 72},
                                                                {"m33f", 36},
                                                                {"m44d", 128},
                                                                {"m44f", 64},
                                                                {"rational", 8},
                                                                {"tiledesc", 9},
                                                                {"timecode", 8},
                                                                {"v2d", 16},
                                                                {"v2f", 8},
                                                                {"v2i", 8},
                                                                {"v3d", 24},
                                                                {"v3f", 12},
                                                                {"v3i", 12}};
    for (const auto& [name, size] : sizes)
        if (type == name)
            return value.left() == size;
    if (type == "preview") {
        const uint64_t width = value.le32(), height = value.le32();
        return !value.cut() && value.left() % 4 == 0 && value.left() / 4 == width * height;
    }
    if (type == "chlist") {
        const size_t channelBytes = 16;
        // Each channel has a name and 16 bytes, and an empty name ends the list. A lone channel
        // "R" thus takes 2 + 16 + 1 = 19 bytes. The list must end exactly where the value does.
        for (const char* name; (name = readText(value)) && *name;)
            value.skip(channelBytes);
        return !value.cut() && value.left() == 0;
    }
    // Types not listed above pass with any size.
    return type != "floatvector" || value.left() % 4 == 0;
}

// Each attribute has a name, a type and a size. An empty name ends the list.
bool readAttributes(ByteReader& in, Header* header)
{
    for (const char* name; (name = readText(in)) && *name;) {
        const char* const type = readText(in);
        const uint32_t size = in.le32();
        const uint8_t* const value = in.take(size);
        // The type has to be tested before it is used, because a string_view must not be made from
        // null.
        if (!type || !value || !hasSizeOfItsType(type, ByteReader(value, size)))
            return false;
        ByteReader attribute(value, size);
        if (!strcmp(name, "displayWindow")) {
            header->display = readWindow(attribute);
        } else if (!strcmp(name, "dataWindow")) {
            header->data = readWindow(attribute);
        } else if (!strcmp(name, "preview")) {
            readPreview(attribute, header);
        } else if (!strcmp(name, "tiles")) {
            // The stated size becomes an inclusive corner: 64 gives right = 63. A size of 0 gives
            // -1, an empty window that fitsMemory refuses.
            header->tile.right = int64_t(attribute.le32()) - 1;
            header->tile.bottom = int64_t(attribute.le32()) - 1;
        }
    }
    // A name that is cut off also ends the loop; this tells it from the empty name of a complete
    // list.
    return !in.cut();
}

bool readHeader(ByteReader& in, Header* header)
{
    const uint32_t magic = 20000630;
    if (in.le32() != magic)
        return false;
    const uint32_t severalParts = 0x1000;
    header->hasParts = in.le32() & severalParts;
    if (!readAttributes(in, header))
        return false;
    // Further headers follow up to a zero byte. They are checked like the first, but their values
    // go to `other`, so the windows of the first part stay.
    for (Header other; header->hasParts && in.left() > 0 && *in.data();)
        if (!readAttributes(in, &other))
            return false;
    // Columns and rows before 0 are left out: a display window from -10 to 99 is shown as 0 to 99,
    // 100 pixels instead of 110.
    header->display.left = std::max<int64_t>(header->display.left, 0);
    header->display.top = std::max<int64_t>(header->display.top, 0);
    return true;
}

// The sides are limited too, since even a single row needs several buffers of its width.
bool fitsMemory(const Window& window)
{
    const int64_t largestSide = 399999, pixelBytes = 8;
    // The order matters: with the sides limited first, the product is below 1.6 * 10^11 and cannot
    // overflow. Eight bytes are the four 16-bit samples of an ImfRgba.
    return window.width() > 0 && window.height() > 0 &&
           std::max(window.width(), window.height()) <= largestSide &&
           window.width() * window.height() <= tvkMemoryLimit / pixelBytes;
}

// If the library's data window differed from the one parsed here, it would overrun the row buffer.
bool sharesDataWindow(const Functions& library, const ImfInputFile* file, const Window& data)
{
    int left, top, right, bottom;
    library.ImfHeaderDataWindow(library.ImfInputHeader(file), &left, &top, &right, &bottom);
    return left == data.left && top == data.top && right == data.right && bottom == data.bottom;
}

void describe(const Header& header, int channels, _ld_info* info)
{
    LoadInfoInit(info);
    tvkSetText(info->Description, "OpenEXR");
    // fitsMemory is not applied to the display window, so its size may exceed an int here.
    info->Width = int(std::clamp<int64_t>(header.display.width(), 0, INT32_MAX));
    info->Height = int(std::clamp<int64_t>(header.display.height(), 0, INT32_MAX));
    info->BitsPerPlane = 24;
    if (channels & IMF_WRITE_A) {
        info->BitsPerPlane = 32;
        info->Flags = FlagAlphaIfUsed;
    }
}

bool wantsPreview(const Header& header, const TVK_LOAD_PARAMS& params)
{
    // One side that reaches the wanted size is enough: a preview of 100 x 50 is not too small for
    // 100 x 100.
    const bool tooSmall = params.Flags & tvkLoadCoveringPreview && header.previewWidth < params.WantedWidth &&
                          header.previewHeight < params.WantedHeight;
    return params.Flags & tvkLoadReduced && header.preview && !tooSmall;
}

short deliverPreview(const Header& header, _ld_info info, _ld_fileio* context)
{
    const int pixelBytes = info.BitsPerPlane / 8;
    // The full size must move to the File fields before the preview's size replaces it. info is a
    // copy, so the caller's stays as it was.
    info.FileWidth = info.Width;
    info.FileHeight = info.Height;
    info.FileBytesPerPlane = tvkPaddedBytes(info.Width, info.BitsPerPlane, 1);
    info.FileNumberOfPlanes = pixelBytes;
    info.Width = header.previewWidth;
    info.Height = header.previewHeight;
    context->PictureFlags |= tvkPicturePreview;
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    RowFeeder rows(context, info);
    // Steps over four bytes even if three are used, which leaves alpha out of 24-bit pictures. The
    // samples have 8 bits already and bypass Gamma.
    for (const uint8_t* pixel = header.preview; !rows.done(); pixel += 4)
        rows.put(pixel, size_t(pixelBytes));
    return rows.result();
}

// 8-bit levels for linear values from 0 to 1 in steps of 1/65536.
class Gamma {
public:
    // The table has one entry more than steps, for the value 1 itself. With a gamma of 2.2, light
    // 0.5 gives 0.7297 * 255 + 0.5 = 186.6, stored as 186.
    explicit Gamma(double gamma) : m_bytes(steps + 1)
    {
        for (int i = 0; i <= steps; ++i) {
            const double light = double(i) / steps, level = gamma == 1 ? light : std::pow(light, 1 / gamma);
            m_bytes[size_t(i)] = (unsigned char)std::clamp(level * 255 + 0.5, 0.0, 255.0);
        }
    }
    // Values may be above 1, negative or NaN.
    unsigned char operator()(float light) const
    {
        // NaN fails both comparisons and becomes black. Between 0 and 1, multiplying by this power
        // of two is exact, so the index stays below steps.
        return light >= 1 ? m_bytes[steps] : light > 0 ? m_bytes[size_t(light * steps)] : m_bytes[0];
    }

private:
    static const int steps = 65536;
    std::vector<unsigned char> m_bytes;
};

// Undefined alpha (NaN) is opaque.
unsigned char toAlpha(float value)
{
    // NaN is not below 1, hence the negated test. A value of 0.5 gives 127.5 + 0.5 = 128.
    return !(value < 1) ? 255 : value > 0 ? (unsigned char)(value * 255 + 0.5f) : 0;
}

// Converts one row of the data window at a time to a row of the display window, reusing its
// buffers. The library and the file are borrowed and must outlive it.
class RowReader {
public:
    RowReader(const Functions& library, ImfInputFile* file, const Header& header, const _ld_info& info,
              double gamma)
        : m_library(library),
          m_file(file),
          m_data(header.data),
          m_display(header.display),
          m_pixelBytes(info.BitsPerPlane / 8),
          m_rowBytes(size_t(info.BytesPerPlane)),
          m_gamma(gamma),
          m_halves(size_t(m_data.width())),
          m_light(size_t(m_data.width()) * 4)
    {
    }

    bool read(int64_t y, unsigned char* row)
    {
        // What the data window does not cover stays black, and transparent if there is alpha. Rows
        // outside it count as read.
        memset(row, 0, m_rowBytes);
        if (y < m_data.top || y > m_data.bottom)
            return true;
        // The library indexes columns by absolute x. A row stride of 0 puts every row into the same buffer.
        if (!m_library.ImfInputSetFrameBuffer(m_file, m_halves.data() - m_data.left, 1, 0) ||
            !m_library.ImfInputReadPixels(m_file, int(y), int(y)))
            return false;
        // Takes the four halves of each pixel as one run of numbers, so m_light holds red, green,
        // blue and alpha in turn.
        m_library.ImfHalfToFloatArray(int(m_light.size()), &m_halves[0].r, m_light.data());
        // With data from 10 to 50 and a display from 20 to 40, first is 20: 10 pixels, or 40
        // floats, are skipped in the source and none in the row. If the windows do not meet, first
        // exceeds last and nothing is copied.
        const int64_t first = std::max(m_data.left, m_display.left),
                      last = std::min(m_data.right, m_display.right);
        const float* from = m_light.data() + (first - m_data.left) * 4;
        unsigned char* to = row + (first - m_display.left) * m_pixelBytes;
        for (int64_t x = first; x <= last; ++x, from += 4, to += m_pixelBytes) {
            for (int c = 0; c < 3; ++c)
                to[c] = m_gamma(from[c]);
            if (m_pixelBytes == 4)
                to[3] = toAlpha(from[3]);
        }
        return true;
    }

private:
    const Functions& m_library;
    ImfInputFile* const m_file;
    // Must be declared before the buffers: members are initialised in the order of declaration,
    // and m_halves and m_light take their sizes from m_data.
    const Window m_data, m_display;
    const int m_pixelBytes;
    const size_t m_rowBytes;
    const Gamma m_gamma;
    std::vector<ImfRgba> m_halves;
    std::vector<float> m_light;
};

short deliver(const Functions& library, ImfInputFile* file, const Header& header, _ld_info* info,
              _ld_fileio* context)
{
    if (const short stop = InitializeReadBlock(context, info))
        return stop;
    // Built after InitializeReadBlock, because describe does not set the row size that the reader
    // needs. The rows below are counted in the file's own coordinates.
    RowReader reader(library, file, header, *info, double(context->Params.EXRGamma));
    for (int64_t y = header.display.top; y <= header.display.bottom; ++y) {
        if (!reader.read(y, info->Buffer))
            return tvkReadError;
        if (const short stop = ReadBlock(context, -1, -1, 1))
            return stop;
    }
    return tvkOk;
}

int InitExr()
{
    return tvkHasPlugin("IlmImf");
}

void ExitExr()
{
    openExr.close();
}

}  // namespace

short LoadExr(_tvk_iostream_* stream, _ld_fileio* context)
{
    const Functions* const library = openExr.get();
    // 4 MiB. A header that goes on beyond that is cut, and the file is not recognised.
    const size_t largestHeader = 1 << 22;
    ByteReader in(stream, largestHeader);
    Header header;
    if (!library || !readHeader(in, &header))
        return tvkNotRecognised;
    if (!fitsMemory(header.data) || !fitsMemory(header.tile))
        return tvkNoMemory;
    const auto close = [library](ImfInputFile* opened) { library->ImfCloseInputFile(opened); };
    const std::unique_ptr<ImfInputFile, decltype(close)> file(library->ImfOpenInputFile(stream->Path), close);
    if (!file || !sharesDataWindow(*library, file.get(), header.data))
        return tvkNotRecognised;
    context->PictureFlags |= tvkPictureFiner;  // floating-point samples
    if (header.hasParts)
        context->PictureFlags |= tvkPictureHoldsMore;
    _ld_info info;
    describe(header, library->ImfInputChannels(file.get()), &info);
    // The preview comes from the header read above and needs no pixels from the library, though
    // the file has been opened and compared by then.
    return wantsPreview(header, context->Params) ? deliverPreview(header, info, context)
                                                 : deliver(*library, file.get(), header, &info, context);
}

extern const FormatRows exrFormats = {
    formatRow("exr", "OpenEXR", "exr").reads(LoadExr).onlyIf(InitExr).onExit(ExitExr),
};
