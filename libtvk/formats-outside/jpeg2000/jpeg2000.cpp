/*
 * Reads JPEG 2000 pictures through OpenJPEG, whose functions are looked up at run time. LoadJp2k
 * recognises the file by its first bytes, checks the tile grid against the memory limit and lets
 * decode() produce one plane of integer samples per component. For JP2 files the boxes are then
 * walked here for the colour space and the metadata, and deliver() turns the samples into 8-bit
 * rows, one at a time. resolveColourSpace() must run before deliver(), because it can change how
 * the samples are interpreted. All steps share one stream and its position, so decoding rewinds it
 * and the direct reads of boxes seek first.
 */
#include "libtvk/formats-outside/jpeg2000/jpeg2000.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/colour/codepoints.h"
#include "libtvk/core/colour/iccdata.h"
#include "libtvk/core/metadata/containerblocks.h"
#include "libtvk/core/metadata/measure.h"
#include "libtvk/core/oneof.h"
#include "libtvk/core/threads.h"
#include "libtvk/formats-outside/shared/boxes.h"

namespace {

// The matching destroy function comes from the loaded library, so it is handed over when an image
// object is made.
typedef RuntimeOwned<opj_image_t> Image;

// For choosing the thread count: decoding one byte costs about as much as processing this many pixels.
const int workPerByte = 20;

// Returns OPJ_CODEC_UNKNOWN if this is not a JPEG 2000 file.
OPJ_CODEC_FORMAT kindOf(const ByteReader& head)
{
    static const unsigned char box[12] = {0, 0, 0, 12, 'j', 'P', ' ', ' ', 13, 10, 135, 10},
                               codestream[4] = {0xFF, 0x4F, 0xFF, 0x51};
    const auto begins = [&](const unsigned char* text, size_t size) {
        return head.left() >= size && !memcmp(head.data(), text, size);
    };
    // The last four bytes of the signature box are also accepted at the very beginning, for files
    // that lack the eight bytes before them.
    if (begins(box, sizeof box) || begins(box + 8, 4))
        return OPJ_CODEC_JP2;
    return begins(codestream, sizeof codestream) ? OPJ_CODEC_J2K : OPJ_CODEC_UNKNOWN;
}

// The offset of the codestream. JP2 wraps it in one of its boxes.
int64_t findCodestream(_tvk_iostream_* stream, OPJ_CODEC_FORMAT kind)
{
    if (kind != OPJ_CODEC_JP2)
        return 0;
    FileBytes file(stream);
    // Starting from the end of the file, the minimum picks the first codestream box. If there is
    // none, the caller reads at the end and gets a header that is cut.
    int64_t found = file.size();
    tvkEachBox(file, 0, file.size(), [&](const Box& box) {
        if (box.type == be32Of("jp2c"))
            found = std::min(found, box.start);
    });
    return found;
}

// Boxes of the type "uuid" begin with 16 bytes that tell what they hold.
void addMetadata(_tvk_iostream_* stream, _ld_fileio* context)
{
    typedef void (*Add)(_ld_fileio*, const void*, size_t);
    const Add addXmp = [](_ld_fileio* target, const void* data, size_t size) {
        AddMetadata(target, tvkMetaXmp, data, int(size));
    };
    // The array has 17 bytes because a literal of 16 characters brings its terminating zero; only
    // 16 are compared.
    const struct {
        unsigned char id[17];
        Add add;
    } kinds[] = {
        {"JpgTiffExif->JP2", tvkAddTiffAsExif},
        {"\x05\x37\xCD\xAB\x9D\x0C\x44\x31\xA7\x2A\xFA\x56\x1F\x2A\x11\x3E", tvkAddTiffAsExif},
        {"\x33\xC7\xA4\xD2\xB8\x1D\x47\x23\xA0\xBA\xF1\xA3\xE0\x97\xAD\x38", tvkAddBareIptc},
        {"\x09\xA1\x4E\x97\xC0\xB4\x42\xE0\xBE\xBF\x36\xDF\x6F\x0C\xE3\x6F", tvkAddBareIptc},
        {"\x2C\x4C\x01\x00\x85\x04\x40\xB9\xA0\x3E\x56\x21\x48\xD6\xDF\xEB", tvkAddImageResources},
        {"\xBE\x7A\xCF\xCB\x97\xA9\x42\xE8\x9C\x71\x99\x94\x91\xE3\xAF\xAC", addXmp},
    };
    const int idSize = 16;
    FileBytes file(stream);
    tvkEachBox(file, 0, file.size(), [&](const Box& box) {
        const int64_t size = box.end - box.start;
        // Checked from cheap to costly: the type, whether anything follows the identifier, whether
        // the metadata may still grow by this much, and last the seek.
        if (box.type != be32Of("uuid") || size <= idSize || !tvkHasRoomForMetadata(context, uint64_t(size)) ||
            fseeko(stream->File, box.start, SEEK_SET))
            return;
        ByteReader content(stream, size_t(size));
        const uint8_t* const id = content.take(idSize);
        // The length left shows whether the whole box could be read. If the file ends inside it,
        // nothing is added.
        for (const auto& kind : kinds)
            if (id && content.left() == size_t(size - idSize) && !memcmp(id, kind.id, idSize))
                kind.add(context, content.data(), content.left());
    });
}

// The number by which a JP2 file names its colour space; 0 if it does not. OpenJPEG tells only some of them.
int colourSpaceOf(_tvk_iostream_* stream)
{
    int space = 0;
    bool isFound = false;
    FileBytes file(stream);
    tvkEachBox(file, 0, file.size(), [&](const Box& wanted) {
        // Only the first header box counts. std::exchange marks it as found and returns the
        // earlier state, and is reached only for boxes of this type.
        if (wanted.type != be32Of("jp2h") || std::exchange(isFound, true) ||
            fseeko(stream->File, wanted.start, SEEK_SET))
            return;
        ByteReader header(stream, size_t(std::min<int64_t>(wanted.end - wanted.start, tvkMaxMetadataSize)));
        while (!header.cut() && space == 0) {
            const uint32_t boxSize = header.be32(), boxType = header.be32();
            // The stated size includes the 8 bytes of size and type. The inner minimum keeps the
            // subtraction from wrapping: 15 leaves 7 bytes, and 5 leaves none.
            ByteReader box(header.data(), std::min<size_t>(header.left(), boxSize - std::min(boxSize, 8u)));
            const int byNumber = 1;
            // A first byte of 1 means that the space is given by number; two more bytes come
            // before that number. Other methods leave `space` at 0, and the search goes on.
            if (boxType == be32Of("colr") && box.u8() == byNumber)
                space = int(box.at(3).be32());
            header.skip(box.size());
            // Such a size does not even cover its own header, so there is no telling where the
            // next box begins.
            if (boxSize < 8)
                break;
        }
    });
    return space;
}

// OpenJPEG allocates every component of every tile before their number can be queried, so check it here.
bool tilesFitMemory(_tvk_iostream_* stream, OPJ_CODEC_FORMAT kind)
{
    const int64_t tileBytes = 6000, componentBytes = 1200;
    fseeko(stream->File, findCodestream(stream, kind), SEEK_SET);
    // The fixed part of the header up to the component count: 8 bytes of markers and lengths, four
    // pairs of 4-byte numbers and a count of 2 bytes make 42.
    ByteReader head(stream, 42);
    head.skip(8);
    const int64_t right = head.be32(), bottom = head.be32();
    head.skip(8);
    const int64_t width = head.be32(), height = head.be32(), left = head.be32(), top = head.be32();
    const int64_t components = head.be16();
    if (head.cut() || !width || !height)
        return true;  // OpenJPEG will say what is wrong
    // Rounding up by adding one may count a column too many: 1024 pixels in tiles of 256 give 5
    // instead of 4. The estimate is meant to err towards refusing.
    const int64_t columns = (right - left) / width + 1, rows = (bottom - top) / height + 1;
    // With 3 components a tile is reckoned at 6000 + 3 * 1200 = 9600 bytes.
    return columns * std::max<int64_t>(rows, 0) <= tvkMemoryLimit / (tileBytes + components * componentBytes);
}

// A tiny file can declare any size. OpenJPEG needs four bytes per sample.
bool fitsMemory(const opj_image_t& image)
{
    // Counts the samples that may still be allocated, and shrinks with each component.
    int64_t left = tvkMemoryLimit / 4;
    for (OPJ_UINT32 i = 0; i < image.numcomps; ++i) {
        const opj_image_comp_t& component = image.comps[i];
        // Dividing the limit avoids a product that might overflow. The test for 0 guards the
        // division.
        if (component.w > 0 && int64_t(component.h) > left / component.w)
            return false;
        left -= int64_t(component.w) * component.h;
    }
    return true;
}

// The picture is stored at several sizes, each half as large as the one before.
int chooseReduction(const TVK_LOAD_PARAMS& params, const opj_image_comp_t& full)
{
    if (!(params.Flags & tvkLoadReduced) || params.WantedWidth <= 0 || params.WantedHeight <= 0)
        return 0;
    int halvings = 0;
    // For 4000 by 3000 pixels and a wanted size of 900 by 700, two halvings give 1000 by 750, and
    // a third would be too small. The result is thus never smaller than wanted, and the loop ends
    // because the shifted size reaches 0.
    while (int(full.w >> (halvings + 1)) >= params.WantedWidth &&
           int(full.h >> (halvings + 1)) >= params.WantedHeight)
        ++halvings;
    return halvings;
}

struct Decoded {
    Image image;
    int width, height;  // at full resolution; `image` may be reduced
    short result;
};

// Reads only the header if no pixels are requested. Damaged files fail as a whole, because OpenJPEG's partial
// decoding overruns its buffers.
Decoded decode(const Jp2kFunctions& library, _tvk_iostream_* stream, OPJ_CODEC_FORMAT kind,
               const _ld_fileio& context)
{
    // Until the header has been read, every early return says that the file was not recognised.
    Decoded answer = {Image(nullptr, library.opj_image_destroy), 0, 0, tvkNotRecognised};
    rewind(stream->File);
    const RuntimeOwned<opj_stream_t> source = jp2kOpen(library, stream, true);
    const RuntimeOwned<opj_codec_t> codec(library.opj_create_decompress(kind), library.opj_destroy_codec);
    opj_dparameters_t parameters;
    library.opj_set_default_decoder_parameters(&parameters);
    if (!source || !codec || !library.opj_setup_decoder(codec.get(), &parameters)) {
        fputs("ERROR -> j2k_dump: failed to setup the decoder\n", stderr);
        return answer;
    }
    const int threads = tvkPartsFor(stream->Size * workPerByte);
    // The threads must be set between the setup of the decoder and the reading of the header.
    if (threads > 1)
        library.opj_codec_set_threads(codec.get(), threads);
    opj_image_t* image = nullptr;
    const bool read = library.opj_read_header(source.get(), codec.get(), &image);
    // Ownership is taken before the checks, so an image that came with a failed header is released
    // too.
    answer.image.reset(image);
    if (!read || !image || image->numcomps == 0) {
        fputs("ERROR -> opj_decompress: failed to read the header\n", stderr);
        return answer;
    }
    const opj_image_comp_t& first = image->comps[0];
    // Noted before the reduction is chosen, as the component's own size may shrink with it. Sizes
    // are unsigned in OpenJPEG and are limited here to what an int holds.
    answer.width = int(std::min<OPJ_UINT32>(first.w, INT32_MAX));
    answer.height = int(std::min<OPJ_UINT32>(first.h, INT32_MAX));
    answer.result = tvkOk;
    if (!context.Bitmap)
        return answer;
    // The header alone does not allocate the samples, so this is the last moment to refuse an
    // oversized picture.
    if (!fitsMemory(*image)) {
        answer.result = tvkNoMemory;
        return answer;
    }
    // OpenJPEG keeps a factor that it has rejected and would then read past its tables, so 0 must be set too.
    for (int halvings = chooseReduction(context.Params, first); halvings >= 0; --halvings)
        if (library.opj_set_decoded_resolution_factor(codec.get(), OPJ_UINT32(halvings)))
            break;
    // A successful return alone is not enough: deliver() reads the samples of the components
    // without testing the pointers.
    const auto hasData = [](const opj_image_comp_t& component) { return component.data != nullptr; };
    if (!library.opj_decode(codec.get(), source.get(), image) ||
        !std::all_of(image->comps, image->comps + image->numcomps, hasData)) {
        fputs("ERROR -> opj_decompress: failed to decode image!\n", stderr);
        answer.result = tvkReadError;
    }
    return answer;
}

bool sameSize(const opj_image_comp_t& a, const opj_image_comp_t& b)
{
    return a.w == b.w && a.h == b.h;
}

// YCbCr, possibly with subsampled chroma.
bool isYcc(const opj_image_t& image)
{
    // Chroma stored more coarsely than the first component, such as a step of 2 against 1, counts
    // as YCbCr even if the file does not name that space.
    return image.numcomps >= 3 &&
           (image.color_space == OPJ_CLRSPC_SYCC || image.color_space == OPJ_CLRSPC_EYCC ||
            image.comps[1].dx > image.comps[0].dx || image.comps[1].dy > image.comps[0].dy);
}

// OpenJPEG puts the ranges of CIE L*a*b* in the place of a profile, without a size.
bool isLab(const opj_image_t& image)
{
    return image.numcomps >= 3 && image.icc_profile_buf && image.icc_profile_len == 0;
}

bool isCmyk(const opj_image_t& image)
{
    const std::string_view profile(reinterpret_cast<const char*>(image.icc_profile_buf),
                                   image.icc_profile_len);
    return image.color_space == OPJ_CLRSPC_CMYK || iccModelOf(profile) == IccModel::Cmyk;
}

bool isGreyWithAlpha(const opj_image_t& image)
{
    return image.numcomps == 2 && sameSize(image.comps[0], image.comps[1]);
}

// The number of channels in the picture's rows; 0 if the components' sizes or depths do not match.
int countChannels(const opj_image_t& image)
{
    // Grey with alpha becomes four channels, with the grey repeated in three of them. A second
    // component of another size is left out, which leaves plain grey.
    if (image.numcomps < 3)
        return isGreyWithAlpha(image) ? 4 : 1;
    const opj_image_comp_t* const parts = image.comps;
    const bool alike = parts[1].prec == parts[0].prec && parts[2].prec == parts[0].prec;
    // In YCbCr the two chroma components need only match each other, since takeYcc stretches them.
    // Otherwise the first three must be equal in size.
    const bool fitting = isYcc(image) ? sameSize(parts[1], parts[2])
                                      : sameSize(parts[0], parts[1]) && sameSize(parts[0], parts[2]);
    if (!alike || !fitting)
        return 0;
    // A fourth component of another size is dropped, and deliver() then marks the picture as
    // holding more.
    return image.numcomps > 3 && sameSize(parts[0], parts[3]) ? 4 : 3;
}

unsigned char toByte(int64_t value)
{
    return (unsigned char)std::clamp<int64_t>(value, 0, 255);
}

// Moves signed samples to a range that starts at 0: at 8 bits, -128 to 127 becomes 0 to 255 by
// adding 128.
int offsetOf(const opj_image_comp_t& component)
{
    return component.sgnd ? 1 << (component.prec - 1) : 0;
}

// Maps the highest sample to exactly 255: at 4 bits, 7 gives 7 * 255 / 15 = 119. Multiplying in 64
// bits keeps deep samples from overflowing.
unsigned char scaled(const opj_image_comp_t& component, int64_t sample)
{
    return toByte((sample + offsetOf(component)) * 255 / ((int64_t(1) << component.prec) - 1));
}

// `channels` is the distance between pixels in the row, so one call fills one channel and leaves
// the others untouched.
void takeChannel(const opj_image_comp_t& component, int y, unsigned char* row, int channels)
{
    const OPJ_INT32* const samples = component.data + size_t(y) * component.w;
    const int shift = int(component.prec) - 8, offset = offsetOf(component);
    for (OPJ_UINT32 x = 0; x < component.w; ++x, row += channels) {
        const int64_t value = int64_t(samples[x]) + offset;
        // Plain grey and depths below 8 are stretched to the full range. Other samples are
        // shifted, with the highest lost bit rounding up: at 12 bits, 2056 gives 128 + 1 = 129. At
        // the top 4095 gives 256, which toByte limits to 255. Without the test of `shift`, 8 bits
        // would mean a shift by -1.
        if (channels == 1 || shift < 0)
            *row = scaled(component, samples[x]);
        else
            *row = toByte(shift ? (value >> shift) + (value >> (shift - 1) & 1) : value);
    }
}

void takeYcc(const opj_image_comp_t* parts, int y, unsigned char* row, int channels)
{
    const opj_image_comp_t &light = parts[0], &blue = parts[1], &red = parts[2];
    const int shift = std::max(int(light.prec) - 8, 0);
    // For 8 bits these are 128 and 255. The calculation runs at the full depth and is reduced to
    // bytes only at the end.
    const int64_t middle = int64_t(1) << (light.prec - 1), highest = 2 * middle - 1;
    const auto colourAt = [&](const opj_image_comp_t& part, OPJ_UINT32 x) {
        // Converts a position in the first component to one in the smaller component: with steps
        // of 1 and 2, column 5 reads column 2. The minimum repeats the last column or line where
        // the chroma ends early.
        const OPJ_UINT32 column = std::min(x * light.dx / part.dx, part.w - 1),
                         line = std::min(OPJ_UINT32(y) * light.dy / part.dy, part.h - 1);
        // Signed chroma is centred on 0 already; unsigned chroma has to be moved there.
        return int64_t(part.data[size_t(line) * part.w + column]) - (part.sgnd ? 0 : middle);
    };
    const auto put = [&](unsigned char* to, int64_t value) {
        *to = toByte(std::clamp<int64_t>(value, 0, highest) >> shift);
    };
    for (OPJ_UINT32 x = 0; x < light.w; ++x, row += channels) {
        const int64_t level = int64_t(light.data[size_t(y) * light.w + x]) + offsetOf(light);
        const double cb = double(colourAt(blue, x)), cr = double(colourAt(red, x));
        // At 8 bits, a level of 100 with cr = 50 and cb = 0 gives red 170, green 65 and blue 100.
        // A fourth channel is not touched here.
        put(row, level + int64_t(1.402 * cr));
        put(row + 1, level - int64_t(0.714 * cr + 0.344 * cb));
        put(row + 2, level + int64_t(1.772 * cb));
    }
}

// As bytes for L from 0 to 100, and for a and b from -128 to 127.
class LabReader {
public:
    // Requires isLab(), because nine numbers are copied from the buffer without a length to check
    // them against. Scale and start are worked out once, so that take() needs only a
    // multiplication and an addition per sample.
    explicit LabReader(const opj_image_t& image) : m_parts(image.comps)
    {
        const uint32_t ownRanges = 0;
        OPJ_UINT32 given[9];  // the colour space, whether the ranges are the usual ones, then range and
                              // offset of each
        memcpy(given, image.icc_profile_buf, sizeof given);
        const auto stepsOf = [&](int c) { return double((int64_t(1) << m_parts[c].prec) - 1); };
        const double ranges[] = {100, 170, 200}, offsets[] = {0, 0.5, 0.375};  // in parts of all steps
        for (int c = 0; c < 3; ++c) {
            const bool isOwn = given[1] == ownRanges;
            const double range = isOwn ? given[2 + 2 * c] : ranges[c];
            // The offset is the sample that stands for zero. By default, at 8 bits, that is 0.5 *
            // 256 = 128 for a and 0.375 * 256 = 96 for b.
            const double offset = isOwn ? given[3 + 2 * c] : offsets[c] * (stepsOf(c) + 1);
            m_scales[c] = range / stepsOf(c);
            m_starts[c] = -offset * m_scales[c];
        }
    }

    void take(int y, unsigned char* row, int channels) const
    {
        for (OPJ_UINT32 x = 0; x < m_parts[0].w; ++x, row += channels)
            for (int c = 0; c < 3; ++c) {
                const int64_t sample =
                    int64_t(m_parts[c].data[size_t(y) * m_parts[c].w + x]) + offsetOf(m_parts[c]);
                const double value = m_starts[c] + double(sample) * m_scales[c];
                // L from 0 to 100 is spread over 0 to 255, while a and b are only moved, so that 0
                // becomes 128.
                row[c] = toByte(std::lround(c == 0 ? value * 2.55 : value + 128));
            }
    }

private:
    // Points into the image, which must therefore outlive the reader.
    const opj_image_comp_t* const m_parts;
    double m_scales[3], m_starts[3];
};

short deliver(const Decoded& decoded, _ld_fileio* context)
{
    const opj_image_t& image = *decoded.image;
    // A length of 0 also occurs when the buffer holds L*a*b* ranges, which must not be passed on
    // as a profile.
    if (image.icc_profile_len > 0 && image.icc_profile_len <= OPJ_UINT32(tvkMaxMetadataSize))
        AddMetadata(context, tvkMetaIcc, image.icc_profile_buf, int(image.icc_profile_len));
    const opj_image_comp_t* const parts = image.comps;
    const int channels = countChannels(image);
    // takeYcc only reduces depths and does not stretch them, so it needs at least 8 bits. The
    // upper limit of 31 keeps the shift in offsetOf within an int.
    const OPJ_UINT32 leastDepth = isYcc(image) ? 8 : 1;
    if (channels == 0 || parts[0].prec < leastDepth || parts[0].prec > 31)
        return tvkDecline(context, "JPEG-2000 : Unknown components!");
    if (image.numcomps > OPJ_UINT32(channels))
        context->PictureFlags |= tvkPictureHoldsMore;
    _ld_info info;
    LoadInfoInit(&info);
    tvkSetText(info.Description, "JPEG-2000");
    info.Compression = CompressionWavelet;
    info.Width = int(std::min<OPJ_UINT32>(parts[0].w, INT32_MAX));
    info.Height = int(std::min<OPJ_UINT32>(parts[0].h, INT32_MAX));
    info.BitsPerPlane = int16_t(8 * channels);
    // CMYK needs all four channels. A picture with only three is not flagged as such, whatever its
    // profile says.
    info.Flags = channels == 4 && isCmyk(image) ? uint32_t(FlagCmyk)
                 : isLab(image)                 ? uint32_t(FlagLabPhotoshop)
                                                : 0;
    info.FileWidth = decoded.width;
    info.FileHeight = decoded.height;
    info.FileBitsPerPlane = int(parts[0].prec);
    // Grey with alpha is delivered as four channels but has two planes in the file, hence the
    // minimum.
    info.FileNumberOfPlanes = std::min(channels, int(image.numcomps));
    info.FileBytesPerPlane =
        tvkPaddedBytes(decoded.width, info.FileBitsPerPlane * info.FileNumberOfPlanes, 1);
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;

    const std::optional<LabReader> lab = isLab(image) ? std::optional<LabReader>(image) : std::nullopt;
    // The number of channels that a colour conversion fills. The loop over takeChannel begins
    // behind them, with alpha for instance, or at 0 if there is no conversion.
    const int planes = lab || isYcc(image) ? 3 : 0;
    const bool repeatsGrey = isGreyWithAlpha(image);
    short stop = tvkOk;
    for (int y = 0; !stop && y < info.Height; ++y) {
        if (lab)
            lab->take(y, info.Buffer, channels);
        else if (planes)
            takeYcc(parts, y, info.Buffer, channels);
        // For grey with alpha, c / 3 sends channels 0 to 2 to the first component and channel 3 to
        // the second.
        for (int c = planes; c < channels; ++c)
            takeChannel(parts[repeatsGrey ? c / 3 : c], y, info.Buffer + c, channels);
        stop = ReadBlock(context, -1, -1, 1);
    }
    // Reached after a stop as well, so that a block once begun is also ended.
    ExitReadBlock(context, 0, 0, nullptr);
    return stop;
}

// Colour spaces that OpenJPEG doesn't know are refused, unless it is clear what to make of them.
short resolveColourSpace(_tvk_iostream_* stream, opj_image_t* image, _ld_fileio* context)
{
    enum Number { None = 0, YccOfJpeg = 3, Cmyk = 12, Lab = 14, Srgb = 16, Sycc = 18, Romm = 21, Eycc = 24 };
    // Values above UNSPECIFIED are spaces that OpenJPEG has recognised. With a profile or L*a*b*
    // ranges, or with fewer than three components, there is nothing left to resolve either.
    if (image->numcomps < 3 || image->color_space > OPJ_CLRSPC_UNSPECIFIED || image->icc_profile_buf)
        return tvkOk;
    const int space = colourSpaceOf(stream);
    if (space == YccOfJpeg) {
        // This makes isYcc() true for the image, so deliver() converts it like other YCbCr
        // pictures.
        image->color_space = OPJ_CLRSPC_SYCC;
    } else if (space == Romm) {
        // The samples stay as they are, and a profile describes them instead: x and y of white,
        // red, green and blue, with a gamma of 1.8.
        const std::string profile =
            profileOfChromaticities({0.3457, 0.3585, 0.7347, 0.2653, 0.1596, 0.8404, 0.0366, 0.0001}, 1.8);
        AddMetadata(context, tvkMetaIcc, profile.data(), int(profile.size()));
    } else if (!tvkIsOneOf(space, {None, Cmyk, Lab, Srgb, Sycc, Eycc})) {  // it names them after decoding
        return tvkDecline(context, "JPEG-2000 : Unknown colour space !");
    }
    return tvkOk;
}

int InitJp2k()
{
    return tvkHasPlugin("openjp2");
}

void ExitJp2k()
{
    // LoadJp2k takes its functions from this shared object, so no picture may be in work when it
    // is closed.
    jp2kLibrary.close();
}

}  // namespace

short LoadJp2k(_tvk_iostream_* stream, _ld_fileio* context)
{
    const Jp2kFunctions* const library = jp2kLibrary.get();
    // Twelve bytes suffice for the longest signature that kindOf compares.
    const ByteReader head(stream, 12);
    if (!library)
        return tvkNotRecognised;
    if (head.left() == 0)
        return tvkReadError;
    const OPJ_CODEC_FORMAT kind = kindOf(head);
    if (kind == OPJ_CODEC_UNKNOWN)
        return tvkNotRecognised;
    // Has to precede decode(), where reading the header already allocates the tiles.
    if (!tilesFitMemory(stream, kind))
        return tvkNoMemory;
    const Decoded decoded = decode(*library, stream, kind, *context);
    if (decoded.result == tvkReadError)
        context->Started = true;  // the header was valid, so do not try other readers
    if (decoded.result)
        return decoded.result;
    // A bare codestream has no boxes to search. The colour space comes first, so that a picture
    // refused for it is not searched for metadata.
    if (kind == OPJ_CODEC_JP2) {
        if (const short stop = resolveColourSpace(stream, decoded.image.get(), context))
            return stop;
        addMetadata(stream, context);
    }
    return deliver(decoded, context);
}

extern const FormatRows jp2kFormats = {
    formatRow("jp2", "JPEG-2000 Format", "jp2,j2k,jpc,jpx,jpf,jpt,j2c")
        .reads(LoadJp2k)
        .looksBeside(jp2kBeside)
        .writes(SaveJp2k, Jp2kGetFormat)
        .holds(0, HoldsAlpha)
        .byContent()
        .onlyIf(InitJp2k)
        .onExit(ExitJp2k),
};
