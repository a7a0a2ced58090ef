// Laboratory cameras and analysis programs whose samples have more than 8 bits.
#include <algorithm>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/formats-special/scientific/bands.h"
#include "libtvk/formats-special/scientific/labels.h"
#include "libtvk/formats-special/shared/stretch.h"

namespace {

// A table with two bits per pixel gives the size of each pixel's difference from its prediction.
bool decodeXimPredictive(ByteReader& in, size_t width, ByteSink& picture)
{
    const size_t tableSize = in.le32();
    const uint8_t* const table = in.take(tableSize);
    in.skip(4);
    // Limiting the count to the remaining bytes also ties the allocation to the file's real size,
    // whatever sides the header claims.
    const size_t wanted = std::min(picture.size(), in.left());  // each pixel takes at least one byte
    // The four extra bytes keep the request above zero when no pixel is wanted.
    const PixelBlock block(tvkPixelsAllock(4 * int64_t(wanted) + 4));
    if (!block)
        throw std::bad_alloc();
    uint32_t* const pixels = reinterpret_cast<uint32_t*>(block.get());
    Stretch stretch;
    size_t i = 0;
    for (; i < wanted; ++i) {
        // The first row and one more pixel are stored whole, because a prediction needs the
        // neighbours to the left, above and above left. With a width of 4, pixel 5 is the first
        // predicted one, from pixels 4, 1 and 0.
        if (i <= width) {
            pixels[i] = in.le32();
        } else {
            const size_t coded = i - width - 1;
            // A table that is too short ends the decoding. The pixels found so far are still
            // delivered, and the picture is reported as not full.
            if (coded / 4 >= tableSize)
                break;
            // Four codes share a byte, lowest bits first: coded pixel 5 takes bits 2 and 3 of
            // table byte 1. Code 0 means a difference of one byte, 1 means two bytes, and 2 or 3
            // mean four.
            const int code = table[coded / 4] >> coded % 4 * 2 & 3;
            const int32_t difference = code == 0   ? int8_t(in.u8())
                                       : code == 1 ? int16_t(in.le16())
                                                   : int32_t(in.le32());
            // Left plus above minus above left is the prediction. The sum is unsigned so that it
            // wraps on overflow, which is undefined for signed numbers.
            pixels[i] = uint32_t(difference) + pixels[i - 1] + pixels[i - width] - pixels[coded];
        }
        // Leaving before the count goes up keeps a pixel read past the end out of both the range
        // and the output.
        if (in.cut())
            break;
        stretch.include(int32_t(pixels[i]));
    }
    // Levels need the full range of values, so they are made in a second pass after all pixels are
    // decoded.
    std::for_each(pixels, pixels + i, [&](uint32_t pixel) { picture.put(stretch.level(int32_t(pixel))); });
    return picture.full();
}

// The properties follow a histogram.
void readXimProperties(ByteReader& in, _ld_fileio* context)
{
    // The types are 0, 1, 2, 4 and 5. Type 3 has no name and is refused below.
    enum { Integer, Double, Text, Doubles = 4, Integers };
    const size_t longestName = 1024, longestText = 4095;
    in.skip(4 * size_t(in.le32()));
    for (uint32_t count = in.le32(); count > 0; --count) {
        const size_t length = in.le32();
        const std::string name(textOf(in).substr(0, std::min(length, longestName)));
        in.skip(length);
        const uint32_t type = in.le32(), number = in.le32();
        // The size of an unknown type can't be told, so nothing after it could be found.
        // Properties already added are kept.
        if (in.cut() || length > longestName || (type > Text && type != Doubles && type != Integers))
            return;
        // Only the copy is shortened to the longest text. The skip at the end of the loop uses the
        // full number, so the next property is still found.
        const std::string text(textOf(in).substr(0, std::min<size_t>(number, longestText)));
        if (type == Integer)
            AddIntegerInfos(context, name.c_str(), int(number));
        else if (type == Text)
            AddStringInfos(context, name.c_str(), text.c_str(), int(text.size()));
        // For an integer, `number` was the value itself. For a double it was the first half of
        // eight bytes, so four remain. For texts and arrays it is the size in bytes of what
        // follows.
        in.skip(type == Integer ? 0 : type == Double ? 4 : number);
    }
}

short LoadXim2(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 32);
    // The letters may start at the first or the second byte, which is why the table below gives
    // this format no signature.
    if (!head.accept("VMS.XI") && !head.at(1).accept("VMS.XI"))
        return tvkNotRecognised;
    const uint32_t width = head.at(12).le32(), height = head.le32(), bytes = head.at(24).le32();
    const bool isCompressed = head.le32() == 1;
    Raster raster("Variant image", width, height, 8);
    if (!raster.sidesWithin(16000))
        return tvkNotRecognised;
    short result;
    if (isCompressed) {
        raster.Compression = CompressionRle;
        raster.setFileDepth(bytes == 2 ? 16 : 32);
        result = readWholePicture(stream, context, raster, 32, [&](ByteReader& in, ByteSink& picture) {
            return decodeXimPredictive(in, width, picture);
        });
        // The properties are read from the stream's current position, so the four bytes before the
        // histogram are passed over here.
        tvkStreamSeekFromCurrent(stream, 4);
    } else if (bytes == 2 || bytes == 4) {
        result = readStretchedRows(stream, context, raster, 36,
                                   {bytes == 2 ? SampleType::S16 : SampleType::S32, Endian::Little});
    } else {
        return tvkDecline(context, "Varian: Data type is not supported !");
    }
    // The properties are extras: they are read only after the picture has loaded, and damaged ones
    // don't change the result.
    if (result == tvkOk) {
        ByteReader rest(stream);
        readXimProperties(rest, context);
    }
    return result;
}

short LoadB16(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 20);
    const uint32_t offset = head.at(8).le32(), width = head.le32(), height = head.le32();
    Raster raster("PCO", width, height, 8);
    return readStretchedRows(stream, context, raster, offset, {SampleType::U16, Endian::Little});
}

short LoadBias(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 24);
    // The rows start 24 bytes plus the difference of two header words into the file: words of 40
    // and 100 give 84. The difference can be negative, so the offset is checked below.
    const int from = head.at(8).le16(), to = head.le16(), offset = 24 + to - from;
    const uint32_t width = head.at(14).le32(), height = head.le32(), bits = head.le16();
    Raster raster("BIAS FringeProcessor", width, height, bits == 1 ? 1 : 8);
    // There is no signature, so the file size must match exactly. The raster counts one byte for
    // each deeper sample, hence the factor: 2 for 16 bits, 4 for 32, and 1 for 1 or 8 bits.
    if ((bits != 1 && bits != 8 && bits != 16 && bits != 32) || offset < 0 ||
        stream->Size != offset + raster.storedBytes() * ((bits + 7) / 8))
        return tvkNotRecognised;
    if (bits == 32)
        return readStretchedRows(stream, context, raster, offset, {SampleType::Float, Endian::Little});
    return bits == 16 ? readShiftedRows(stream, context, raster, offset, Endian::Little, 8)
                      : readStoredRows(stream, context, raster, offset);
}

short LoadIpl(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 14);
    if (head.at(5).u8() != 1)
        return tvkNotRecognised;
    const uint32_t width = head.be32(), height = head.be32();
    Raster raster("IPLab", width, height, 8);
    return readStretchedRows(stream, context, raster, 2120, {SampleType::U16, Endian::Big});
}

short LoadIPlab(_tvk_iostream_* stream, _ld_fileio* context)
{
    enum { Bytes, SignedWords, Words };
    ByteReader head(stream, 44);
    const bool isBig = head.accept("mmmm");
    if (!isBig && !head.accept("iiii"))
        return tvkNotRecognised;
    // The four letters at the start set the byte order of the header numbers and, further down, of
    // the samples.
    const auto number = [&](size_t at) { return isBig ? head.at(at).be32() : head.at(at).le32(); };
    const uint32_t channels = number(28), type = number(40);
    if (type > Words)
        return tvkDecline(context, "Type not supported");
    Raster raster("IPLab", number(20), number(24), 8, shownBands(channels, context),
                  channels > 1 ? uint32_t(FlagSeparatePlanes) : 0);
    // The image count is a product of two header fields, taken in 64 bits so that it can't wrap,
    // and raised to 1 if either is zero.
    context->NumberOfImages = int(std::clamp<uint64_t>(uint64_t(number(32)) * number(36), 1, INT32_MAX));
    const int64_t wanted = context->Params.ImageWanted;
    // An empty picture would make `size` zero, and the check below divides by it.
    if (raster.storedBytes() == 0)
        return tvkNotRecognised;
    // All stored channels count here, even a fourth that isn't shown, or later images would be
    // sought too early. For 100 by 50 words in 4 channels an image takes 40000 bytes, so image 2
    // starts at 44 + 80000.
    const int64_t size = int64_t(raster.Width) * raster.Height * channels * (type == Bytes ? 1 : 2);
    if (wanted < 0 || wanted >= context->NumberOfImages || wanted > stream->Size / size)
        return tvkNotRecognised;
    if (type == Bytes)
        return readStoredRows(stream, context, raster, 44 + wanted * size);
    return readStretchedRows(
        stream, context, raster, 44 + wanted * size,
        {type == Words ? SampleType::U16 : SampleType::S16, isBig ? Endian::Big : Endian::Little});
}

short LoadAIPD(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 20);
    // The sides are big-endian although the samples are little-endian.
    const int width = head.at(16).be16(), height = head.be16();
    Raster raster("AIPD", width, height, 8);
    return readStretchedRows(stream, context, raster, 512, {SampleType::Float, Endian::Little});
}

}  // namespace

extern const FormatRows deepSampleFormats = {
    formatRow("xim2", "Varian format", "xim").reads(LoadXim2).alwaysPresent(),
    formatRow("ipl", "IPLab", "ipl").signature("3.1").reads(LoadIpl).alwaysPresent(),
    formatRow("ipl2", "IPLab", "ipl").signature("data", 12).reads(LoadIPlab).alwaysPresent(),
    formatRow("b16", "PCO", "b16").signature("PCO-").reads(LoadB16).byContent(),
    formatRow("bias", "BIAS FringeProcessor", "msk,img,raw,flt").exactSize().reads(LoadBias).byContent(),
    formatRow("aipd", "AIPD image", "aipd").signature("AIPD").reads(LoadAIPD),
};
