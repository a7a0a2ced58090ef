// Decodes JPEG XR for the picture library. It is a separate process because damaged files crash jxrlib in
// many places. jxrlib knows some sixty pixel formats and converts most of them to 8 bits per channel.
#include "plugins/jxrdecode.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <string>

#include "libtvk/core/process/process.h"

// Included last, because it defines macros with common names.
#define __ANSI__
#include <JXRGlue.h>
#undef min
#undef max

namespace {

// Lets unique_ptr own jxrlib's C objects, which are freed through a function pointer of their own.
// That function takes the address of a pointer. It gets the address of this parameter, so whatever
// it writes there does not reach the unique_ptr.
struct Release {
    template <class Codec>
    void operator()(Codec* codec) const
    {
        codec->Release(&codec);
    }
};
typedef std::unique_ptr<PKImageDecode, Release> Decoder;
typedef std::unique_ptr<PKFormatConverter, Release> Converter;

bool isSame(const PKPixelFormatGUID& a, const PKPixelFormatGUID& b)
{
    return !memcmp(&a, &b, sizeof a);
}

Decoder open(const char* path)
{
    WMPStream* stream = nullptr;
    PKImageDecode* decoder = nullptr;
    if (CreateWS_File(&stream, path, "rb") != WMP_errSuccess ||
        PKCodecFactory_CreateCodec(&IID_PKImageWmpDecode, reinterpret_cast<void**>(&decoder)) !=
            WMP_errSuccess)
        return nullptr;
    // Owned before Initialize is called, so that a decoder that rejects the file is still released
    // on return.
    Decoder opened(decoder);
    // The explicit move is needed because an operand of ?: is not moved from implicitly, and a
    // unique_ptr cannot be copied.
    return decoder->Initialize(decoder, stream) == WMP_errSuccess ? std::move(opened) : nullptr;
}

// The pixel format requested from jxrlib, and the resulting layout.
struct Delivery {
    PKPixelFormatGUID format;
    JxrPicture::Pixels pixels;
    bool hasFiller = false;  // each pixel has a fourth, unused byte
};

// The order of the tests matters. Exact formats come first, as the general tests below would
// otherwise claim them and ask for a conversion. Alpha is tested before grey, so grey with alpha
// becomes RGBA. Whatever is left, CMYK included, is requested as 24-bit RGB.
Delivery chooseDelivery(const PKPixelFormatGUID& stored, const PKPixelInfo& kind)
{
    // jxrlib has no conversion for the first three.
    if (isSame(stored, GUID_PKPixelFormatBlackWhite))
        return {stored, JxrPicture::Bits};
    if (isSame(stored, GUID_PKPixelFormat32bppPBGRA))
        return {stored, JxrPicture::PremultipliedBgra};
    // Delivered as stored, with 4 bytes per pixel, but announced as Rgb with 3. writeRows closes
    // the gap.
    if (isSame(stored, GUID_PKPixelFormat32bppRGB))
        return {stored, JxrPicture::Rgb, true};
    if (kind.grBit & PK_pixfmtHasAlpha)
        return {GUID_PKPixelFormat32bppRGBA, JxrPicture::Rgba};
    if (kind.cfColorFormat == Y_ONLY)
        return {GUID_PKPixelFormat8bppGray, JxrPicture::Grey};
    return {GUID_PKPixelFormat24bppRGB, JxrPicture::Rgb};
}

// Relies on the width and height that are in the decoder once open() has succeeded. decode() calls
// it before the frame is selected and the converter is set up.
void setWholePicture(const PKPixelInfo& kind, PKImageDecode* decoder)
{
    CWMIStrCodecParam& coding = decoder->WMP.wmiSCP;
    coding.bfBitstreamFormat = SPATIAL;
    // Tests the same flag as chooseDelivery, so alpha is decoded whenever RGBA is requested.
    coding.uAlphaMode = kind.grBit & PK_pixfmtHasAlpha ? 2 : 0;  // the picture and its alpha
    coding.sbSubband = SB_ALL;
    coding.bVerbose = FALSE;
    CWMImageInfo& image = decoder->WMP.wmiI;
    image.cfColorFormat = kind.cfColorFormat;
    image.bdBitDepth = kind.bdBitDepth;
    image.cBitsPerUnit = kind.cbitUnit;
    // A thumbnail as large as the picture means no reduction, and the region of interest covers
    // everything.
    image.cThumbnailWidth = image.cROIWidth = image.cWidth;
    image.cThumbnailHeight = image.cROIHeight = image.cHeight;
    image.cROILeftX = image.cROITopY = 0;
    image.bSkipFlexbits = FALSE;
    image.oOrientation = O_NONE;
    image.cPostProcStrength = 0;
}

// Any other type, an absent value included, gives an empty string, which makes readTexts leave the
// field out.
std::string textOf(const DPKPROPVARIANT& value)
{
    switch (value.vt) {
        case DPKVT_UI1:
            return std::to_string(value.VT.bVal);
        case DPKVT_UI2:
            return std::to_string(value.VT.uiVal);
        case DPKVT_UI4:
            return std::to_string(value.VT.ulVal);
        case DPKVT_LPSTR:
            return value.VT.pszVal ? value.VT.pszVal : "";
        default:
            return {};
    }
}

std::string readTexts(PKImageDecode* decoder)
{
    DESCRIPTIVEMETADATA texts;
    if (decoder->GetDescriptiveMetadata(decoder, &texts) != WMP_errSuccess)
        return {};
    // The values are references into texts, so the table is only usable while texts exists. The
    // strings are copied into the result.
    const struct {
        const char* key;
        const DPKPROPVARIANT& value;
    } fields[] = {
        {"Artist", texts.pvarArtist},
        {"Camera Maker", texts.pvarCameraMake},
        {"Camera Model", texts.pvarCameraModel},
        {"Caption", texts.pvarCaption},
        {"Copyright", texts.pvarCopyright},
        {"Date Time", texts.pvarDateTime},
        {"Document Name", texts.pvarDocumentName},
        {"Host computer", texts.pvarHostComputer},
        {"Image Description", texts.pvarImageDescription},
        {"Page Name", texts.pvarPageName},
        {"Page Number", texts.pvarPageNumber},
        {"Rating Stars", texts.pvarRatingStars},
        {"Rating Value", texts.pvarRatingValue},
        {"Software", texts.pvarSoftware},
    };
    std::string all;
    for (const auto& field : fields) {
        const std::string text = textOf(field.value);
        if (!text.empty())
            all.append(field.key).append(1, '\0').append(text).append(1, '\0');
    }
    return all;
}

// Earlier versions of this program stored the dpi multiplied by 0.0254.
int resolution(float dpi)
{
    const float lowest = 24, metresInInch = 0.0254f;
    // For example, 300 dpi was stored as 7.62, which is below 24 and is divided by 0.0254 to give
    // 300 again. Values from 24 upwards are taken as they are.
    const float real = dpi > 0 && dpi < lowest ? dpi / metresInInch : dpi;
    // Zero, negative numbers and NaN give 0. The upper limit keeps the conversion to int from
    // overflowing.
    return real > 0 && real < 1e6f ? int(real + 0.5f) : 0;
}

bool isComplete(const PKImageDecode& decoder)
{
    struct stat file;
    const WmpDEMisc& places = decoder.WMP.wmiDEMisc;
    // Widened before the addition, because the sum of two 32-bit header fields could wrap around.
    const off_t pictureEnd = off_t(places.uImageOffset) + places.uImageByteCount;
    // jxrlib's encoder stores the end offset of the alpha channel instead of its size.
    const bool isEnd = places.uAlphaByteCount > places.uAlphaOffset;
    // With an offset of 1000, a count of 1500 is taken as the end itself, while a count of 400
    // gives the end 1400. Without alpha both fields are 0, and the picture alone decides.
    const off_t alphaEnd = off_t(isEnd ? 0 : places.uAlphaOffset) + places.uAlphaByteCount;
    return !fstat(tvkPictureHandle, &file) && std::max(pictureEnd, alphaEnd) <= file.st_size;
}

JxrPicture describe(PKImageDecode* decoder, JxrPicture::Pixels pixels)
{
    // Everything starts as zero or false. decode() fills in textSize, finer and readable before
    // the record is written.
    JxrPicture picture = {};
    picture.pixels = pixels;
    picture.complete = isComplete(*decoder);
    decoder->GetSize(decoder, &picture.width, &picture.height);
    float x = 0, y = 0;
    decoder->GetResolution(decoder, &x, &y);
    picture.xdpi = resolution(x);
    picture.ydpi = resolution(y);
    // Stays 1 if jxrlib cannot tell the number. The resolution likewise stays 0.
    U32 pages = 1;
    decoder->GetFrameCount(decoder, &pages);
    picture.pages = int(pages);
    return picture;
}

bool write(const void* data, size_t size)
{
    // Also true for a size of 0, which happens when the file has no texts.
    return fwrite(data, 1, size, stdout) == size;
}

// Pixels are converted in place, so the rows must have room for both formats.
bool writeRows(PKFormatConverter* converter, const JxrPicture& picture, size_t storedBits, bool hasFiller)
{
    // Bytes per row, rounded up to a multiple of 4. For a width of 5 with 24 bits before and after
    // conversion, 120 bits become 16 bytes, of which rowBytes() later writes 15.
    const size_t step =
        (size_t(picture.width) * std::max(storedBits, size_t(picture.pixelBits())) + 31) / 32 * 4;
    // calloc returns null if height times step overflows, which the check below catches.
    const std::unique_ptr<U8, void (*)(void*)> pixels(static_cast<U8*>(calloc(size_t(picture.height), step)),
                                                      free);
    const PKRect whole = {0, 0, picture.width, picture.height};
    if (!pixels || converter->Copy(converter, &whole, pixels.get(), U32(step)) != WMP_errSuccess)
        return false;
    for (int y = 0; y < picture.height; ++y) {
        U8* const row = pixels.get() + size_t(y) * step;
        // Packs 4-byte pixels into 3 bytes, from left to right so that no pixel is overwritten
        // before it has been moved. Pixel 1 goes from bytes 4-6 to bytes 3-5; these ranges
        // overlap, hence memmove.
        for (ptrdiff_t x = 1; hasFiller && x < picture.width; ++x)
            memmove(row + 3 * x, row + 4 * x, 3);
        if (!write(row, picture.rowBytes()))
            return false;
    }
    return true;
}

bool decode(const char* path, U32 page)
{
    const Decoder decoder = open(path);
    PKPixelFormatGUID stored;
    if (!decoder || decoder->GetPixelFormat(decoder.get(), &stored) != WMP_errSuccess)
        return false;
    PKPixelInfo kind = {};
    // The forward lookup finds the format by this GUID and fills in the rest of kind.
    kind.pGUIDPixFmt = &stored;
    if (PixelFormatLookup(&kind, LOOKUP_FORWARD) != WMP_errSuccess)
        return false;
    const Delivery delivery = chooseDelivery(stored, kind);
    JxrPicture picture = describe(decoder.get(), delivery.pixels);
    const std::string texts = readTexts(decoder.get());
    picture.textSize = texts.size();
    picture.finer = kind.uBitsPerSample > 8 || kind.cfColorFormat == CMYK || kind.cfColorFormat == CF_RGBE;

    setWholePicture(kind, decoder.get());
    PKFormatConverter* created = nullptr;
    PKCodecFactory_CreateFormatConverter(&created);
    // Declared after the decoder it reads from, and therefore released first. If creation failed,
    // created is still null and readable becomes false.
    const Converter converter(created);
    picture.readable =
        decoder->SelectFrame(decoder.get(), page) == WMP_errSuccess && converter &&
        converter->Initialize(created, decoder.get(), nullptr, delivery.format) == WMP_errSuccess;
    // The record and the texts are flushed before any pixels are converted, so the reader has them
    // even if jxrlib crashes in writeRows.
    return write(&picture, sizeof picture) && write(texts.data(), texts.size()) && !fflush(stdout) &&
           picture.readable && writeRows(created, picture, kind.cbitUnit, delivery.hasFiller);
}

}  // namespace

int main(int count, char** arguments)
{
    if (count != 2)
        return 2;
    // jxrlib opens files by name, so the inherited descriptor is given a path through /proc.
    const std::string path = "/proc/self/fd/" + std::to_string(tvkPictureHandle);
    const bool decoded = decode(path.c_str(), U32(atoi(arguments[1])));
    // _exit does not flush stdio, so rows that are still buffered would be lost without this.
    fflush(stdout);
    _exit(decoded ? 0 : 1);  // skips jxrlib's remaining clean-up
}
