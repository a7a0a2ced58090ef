// OpenEXR through the library's C functions, which open the file themselves. The picture is the display
// window; the file's pixels cover the data window, which may differ from it in size and position.
#include <ImfCRgbaFile.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/colour/codepoints.h"
#include "libtvk/core/process/runtimelibrary.h"
#include "libtvk/formats-outside/openexr/layers.h"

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

// The sides are limited too, since even a single row needs several buffers of its width.
bool fitsMemory(const ExrWindow& window)
{
    // A pixel of the library has four half floats, thus 8 bytes. The sides are tested before the
    // area, as two sides of 2^32 would overflow the product.
    const int64_t largestSide = 399999, pixelBytes = 8;
    return window.width() > 0 && window.height() > 0 &&
           std::max(window.width(), window.height()) <= largestSide &&
           window.width() * window.height() <= tvkMemoryLimit / pixelBytes;
}

// If the library's data window differed from the one parsed here, it would overrun the row buffer.
bool sharesDataWindow(const Functions& library, const ImfInputFile* file, const ExrWindow& data)
{
    int left, top, right, bottom;
    library.ImfHeaderDataWindow(library.ImfInputHeader(file), &left, &top, &right, &bottom);
    return left == data.left && top == data.top && right == data.right && bottom == data.bottom;
}

void describe(const ExrPart& part, const ExrLayer& layer, _ld_info* info)
{
    LoadInfoInit(info);
    tvkSetText(info->Description, "OpenEXR");
    // The window's sides can reach 2^32 or be negative in a damaged file, neither of which suits
    // the int fields.
    info->Width = int(std::clamp<int64_t>(part.display.width(), 0, INT32_MAX));
    info->Height = int(std::clamp<int64_t>(part.display.height(), 0, INT32_MAX));
    info->BitsPerPlane = 24;
    if (layer.hasAlpha) {
        info->BitsPerPlane = 32;
        info->Flags = FlagAlphaIfUsed;
    }
}

// Files without chromaticities, and those of sRGB, need no profile.
void addProfile(const ExrPart& part, _ld_fileio* context)
{
    Chromaticities colours;  // the file has white last
    // The rotation below takes exactly four pairs of x and y; an empty list means that the file
    // names no colours.
    if (part.chromaticities.size() != colours.size())
        return;
    // Brings the last pair to the front: red, green, blue, white becomes white, red, green, blue.
    std::rotate_copy(part.chromaticities.begin(), part.chromaticities.end() - 2, part.chromaticities.end(),
                     colours.begin());
    const std::string profile = profileOfChromaticities(colours, double(context->Params.EXRGamma));
    if (!profile.empty())
        AddMetadata(context, tvkMetaIcc, profile.data(), int(profile.size()));
}

bool wantsPreview(const ExrPart& part, const TVK_LOAD_PARAMS& params)
{
    // Too small only if both sides fall short: for 200 x 200 wanted, a preview of 200 x 100 will
    // do. This matters only if the caller asks for a covering preview.
    const bool tooSmall = params.Flags & tvkLoadCoveringPreview && part.previewWidth < params.WantedWidth &&
                          part.previewHeight < params.WantedHeight;
    return params.Flags & tvkLoadReduced && part.preview && !tooSmall;
}

short deliverPreview(const ExrPart& part, _ld_info info, _ld_fileio* context)
{
    const int pixelBytes = info.BitsPerPlane / 8;
    // The full size must be saved before Width and Height are replaced by those of the preview. As
    // info is a copy, the caller's stays unchanged.
    info.FileWidth = info.Width;
    info.FileHeight = info.Height;
    info.FileBytesPerPlane = tvkPaddedBytes(info.Width, info.BitsPerPlane, 1);
    info.FileNumberOfPlanes = pixelBytes;
    info.Width = part.previewWidth;
    info.Height = part.previewHeight;
    context->PictureFlags |= tvkPicturePreview;
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;
    RowFeeder rows(context, info);
    // Pixels have 4 bytes in the file; without an alpha channel only the first 3 are passed on.
    // readPreview has made sure that there are enough bytes for the whole preview.
    for (const uint8_t* pixel = part.preview; !rows.done(); pixel += 4)
        rows.put(pixel, size_t(pixelBytes));
    return rows.result();
}

// 8-bit levels for linear values from 0 to 1 in steps of 1/65536.
class Gamma {
public:
    // One entry more than there are steps, since both 0 and 1 have their own.
    explicit Gamma(double gamma) : m_bytes(steps + 1)
    {
        for (int i = 0; i <= steps; ++i) {
            const double light = double(i) / steps, level = gamma == 1 ? light : std::pow(light, 1 / gamma);
            // Adding 0.5 rounds to the nearest level. With a gamma of 2.2, light 0.5 is entry
            // 32768: its level 0.7297 * 255 is 186.08, stored as 186.
            m_bytes[size_t(i)] = (unsigned char)std::clamp(level * 255 + 0.5, 0.0, 255.0);
        }
    }
    // Values may be above 1, negative or NaN.
    unsigned char operator()(float light) const
    {
        // NaN fails both comparisons and gets the level of 0. The index stays below steps, since
        // any light that reaches it is less than 1.
        return light >= 1 ? m_bytes[steps] : light > 0 ? m_bytes[size_t(light * steps)] : m_bytes[0];
    }

private:
    static const int steps = 65536;
    std::vector<unsigned char> m_bytes;
};

// Undefined alpha (NaN) is opaque.
unsigned char toAlpha(float value)
{
    // The negated comparison is also true for NaN; value >= 1 would not be. A value of 0.5 gives
    // 128.
    return !(value < 1) ? 255 : value > 0 ? (unsigned char)(value * 255 + 0.5f) : 0;
}

// Red, green and blue of sRGB's primary colours, for the white of daylight.
void convertXyz(float* colour)
{
    // The inputs are copied first, because the results overwrite them.
    const float x = colour[0], y = colour[1], z = colour[2];
    colour[0] = 3.2406f * x - 1.5372f * y - 0.4986f * z;
    colour[1] = -0.9689f * x + 1.8758f * y + 0.0415f * z;
    colour[2] = 0.0557f * x - 0.2040f * y + 1.0570f * z;
}

// Turns one row of the display window at a time into 8-bit pixels: the library fills m_halves,
// these are widened into m_light, and convert writes the part that both windows share. The
// library, the file and the layer are only referred to and must outlive the reader.
class RowReader {
public:
    RowReader(const Functions& library, ImfInputFile* file, const ExrPart& part, const ExrLayer& layer,
              const _ld_info& info, double gamma)
        : m_library(library),
          m_file(file),
          m_data(part.data),
          m_display(part.display),
          m_layer(layer),
          m_pixelBytes(info.BitsPerPlane / 8),
          m_rowBytes(size_t(info.BytesPerPlane)),
          m_gamma(gamma),
          m_halves(size_t(m_data.width())),
          m_light(size_t(m_data.width()) * 4)
    {
    }

    bool read(int64_t y, unsigned char* row)
    {
        // Pixels outside the data window are not written below, so they stay black, and
        // transparent if there is alpha.
        memset(row, 0, m_rowBytes);
        if (y < m_data.top || y > m_data.bottom)
            return true;
        // The library indexes columns by absolute x. A row stride of 0 puts every row into the same buffer.
        if (!m_library.ImfInputSetFrameBuffer(m_file, m_halves.data() - m_data.left, 1, 0) ||
            !m_library.ImfInputReadPixels(m_file, int(y), int(y)))
            return false;
        // Each pixel counts as four floats. fitsMemory limits the width to 399999, so the number
        // fits an int.
        m_library.ImfHalfToFloatArray(int(m_light.size()), &m_halves[0].r, m_light.data());
        // Only the columns in both windows are converted. With data from 100 to 500 and a display
        // from 0 to 399, these are 100 to 399, starting at the buffer's first pixel and the row's
        // pixel 100. Windows that do not meet give first > last, and the loop does not run.
        const int64_t first = std::max(m_data.left, m_display.left),
                      last = std::min(m_data.right, m_display.right);
        const float* from = m_light.data() + (first - m_data.left) * 4;
        unsigned char* to = row + (first - m_display.left) * m_pixelBytes;
        for (int64_t x = first; x <= last; ++x, from += 4, to += m_pixelBytes)
            convert(from, to);
        return true;
    }

private:
    void convert(const float* from, unsigned char* to) const
    {
        const std::array<int, 4>& places = m_layer.places;
        // places undoes the exchange of names made by putInOrder.
        const float alpha = from[places[3]];
        float colour[] = {from[places[0]], from[places[1]], from[places[2]]};
        if (m_layer.isXyz)
            convertXyz(colour);
        // Colours are stored as they shine through, and a picture has them as they are.
        const float share = m_pixelBytes == 4 && alpha > 0 && alpha < 1 ? alpha : 1;
        for (int c = 0; c < 3; ++c)
            to[c] = m_gamma(colour[c] / share);
        if (m_pixelBytes == 4)
            to[3] = toAlpha(alpha);
    }

    const Functions& m_library;
    ImfInputFile* const m_file;
    // Must stay above m_halves and m_light, whose sizes are computed from m_data: members are
    // initialised in the order of their declaration.
    const ExrWindow m_data, m_display;
    const ExrLayer& m_layer;
    const int m_pixelBytes;
    const size_t m_rowBytes;
    const Gamma m_gamma;
    std::vector<ImfRgba> m_halves;
    std::vector<float> m_light;
};

short deliver(RowReader& reader, const ExrWindow& display, const _ld_info& info, _ld_fileio* context)
{
    // Rows are counted in the file's own coordinates, which may start below 0. With 64 bits the
    // counter can pass a bottom of 2147483647 and end the loop.
    for (int64_t y = display.top; y <= display.bottom; ++y) {
        if (!reader.read(y, info.Buffer))
            return tvkReadError;
        if (const short stop = ReadBlock(context, -1, -1, 1))
            return stop;
    }
    return tvkOk;
}

int InitExr()
{
    // Asks only for the plugin; LoadExr gets the library itself when a file is read.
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
    const size_t largestHeader = 1 << 22;
    // A header that does not end within these 4 MiB counts as cut off, and the file is not
    // recognised. The reader must live as long as header and part, which point into its bytes.
    ByteReader in(stream, largestHeader);
    ExrHeader header;
    if (!library || !exrReadHeader(in, &header))
        return tvkNotRecognised;
    const ExrLayer layer = exrChooseLayer(header);
    if (layer.channels.empty())
        return tvkDecline(context, "OpenEXR : No layer with colours!");
    const ExrPart& part = header.parts[layer.part];
    // Parts without tiles have a default tile of 1 x 1, which passes.
    if (!fitsMemory(part.data) || !fitsMemory(part.tile))
        return tvkNoMemory;
    if (exrHoldsMore(header, layer))
        context->PictureFlags |= tvkPictureHoldsMore;
    _ld_info info;
    describe(part, layer, &info);
    // Comes before the preview is delivered, so that the preview gets the profile too.
    addProfile(part, context);
    if (wantsPreview(part, context->Params))
        return deliverPreview(part, info, context);
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;

    // Declared before the file, so that it is destroyed after it: the library closes the copy
    // while its descriptor is still open.
    std::optional<ExrCopy> copy;
    if (layer.needsCopy)
        copy.emplace(stream, header, layer);
    const auto close = [library](ImfInputFile* opened) { library->ImfCloseInputFile(opened); };
    // If the copy failed, its path is empty, so opening gives null and the load ends with a read
    // error.
    const std::unique_ptr<ImfInputFile, decltype(close)> file(
        library->ImfOpenInputFile(copy ? copy->path() : stream->Path), close);
    if (!file || !sharesDataWindow(*library, file.get(), part.data))
        return tvkReadError;
    RowReader reader(*library, file.get(), part, layer, info, double(context->Params.EXRGamma));
    return deliver(reader, part.display, info, context);
}

extern const FormatRows exrFormats = {
    formatRow("exr", "OpenEXR", "exr")
        .reads(LoadExr)
        .marks(tvkPictureFiner)  // floating-point samples
        .onlyIf(InitExr)
        .onExit(ExitExr),
};
