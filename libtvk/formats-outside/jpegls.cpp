// JPEG-LS through CharLS. Samples are either interleaved or planar.
#include <charls/charls.h>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/process/runtimelibrary.h"

namespace {

struct Functions : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(charls_jpegls_decoder_create)
    TVK_FUNCTION(charls_jpegls_decoder_destroy)
    TVK_FUNCTION(charls_jpegls_decoder_set_source_buffer)
    TVK_FUNCTION(charls_jpegls_decoder_read_header)
    TVK_FUNCTION(charls_jpegls_decoder_get_frame_info)
    TVK_FUNCTION(charls_jpegls_decoder_get_interleave_mode)
    TVK_FUNCTION(charls_jpegls_decoder_decode_to_buffer)
};

RuntimeLibrary<Functions> codec("charls");

// Appended to the file: if the data end without a marker, CharLS spends ten seconds reading zeros.
const int endMarker = 0xFFD9;

const charls::jpegls_errc success = charls::jpegls_errc::success;

// What the header says about the picture. readHeader fills it, and both the buffer size and the
// sample positions are computed from it.
struct Picture {
    charls_frame_info frame;
    charls::interleave_mode order;

    size_t samplesInRow() const { return size_t(frame.width) * size_t(frame.component_count); }
    // CharLS stores samples of more than 8 bits in two bytes each, so 12-bit samples take 16 bits
    // in memory.
    int sampleBytes() const { return frame.bits_per_sample > 8 ? 2 : 1; }
};

// The calls build on each other: the frame and the interleave mode are known only after the header
// has been read. The decoder refers to the bytes of file without copying them, so file must
// outlive the decoding.
bool readHeader(const Functions& library, charls_jpegls_decoder* decoder, const ByteWriter& file,
                Picture* picture)
{
    return library.charls_jpegls_decoder_set_source_buffer(decoder, file.data(), file.size()) == success &&
           library.charls_jpegls_decoder_read_header(decoder) == success &&
           library.charls_jpegls_decoder_get_frame_info(decoder, &picture->frame) == success &&
           library.charls_jpegls_decoder_get_interleave_mode(decoder, &picture->order) == success;
}

// Turns row y of the decoded picture into interleaved 8-bit samples, whatever the layout and bit
// depth of the source.
template <class Sample>
void takeRow(const Picture& picture, const Sample* samples, size_t y, unsigned char* row)
{
    const size_t width = picture.frame.width, components = size_t(picture.frame.component_count);
    // Without interleaving the components follow each other as complete planes. In the other modes
    // CharLS delivers them pixel by pixel, so the next sample of a component is a whole pixel
    // away.
    const bool apart = picture.order == charls::interleave_mode::none;
    const size_t step = apart ? 1 : components;
    const int bits = picture.frame.bits_per_sample, highest = (1 << bits) - 1;
    for (size_t c = 0; c < components; ++c) {
        // For width 4, height 3, row 2 and component 1, a planar picture starts at (1 * 3 + 2) * 4
        // = 20, an interleaved one with 3 components at 2 * 4 * 3 + 1 = 25.
        const Sample* from =
            samples + (apart ? (c * picture.frame.height + y) * width : y * width * components + c);
        // Deep samples lose their low bits: 4095 of 12 bits becomes 4095 >> 4 = 255. Shallow ones
        // are stretched to the full range: 5 of 4 bits becomes 5 * 255 / 15 = 85.
        for (size_t x = 0; x < width; ++x, from += step)
            row[x * components + c] = (unsigned char)(bits > 8 ? *from >> (bits - 8) : *from * 255 / highest);
    }
}

short loadPicture(const Functions& library, charls_jpegls_decoder* decoder, const Picture& picture,
                  _ld_fileio* context)
{
    if (picture.frame.component_count > 4)
        return tvkDecline(context, "JPEG-LS : Too many components!");
    _ld_info info;
    LoadInfoInit(&info);
    tvkSetText(info.Description, "JPEG-LS");
    // The header holds unsigned 32-bit sizes; the limit keeps a huge one from turning negative as
    // an int.
    info.Width = int(std::min<uint32_t>(picture.frame.width, INT32_MAX));
    info.Height = int(std::min<uint32_t>(picture.frame.height, INT32_MAX));
    // takeRow delivers bytes, so the picture in memory has 8 bits per component whatever the file
    // holds. The fields beginning with File keep the stored depth.
    info.BitsPerPlane = 8;
    info.ComponentsPerPixel = int16_t(picture.frame.component_count);
    info.FileWidth = info.Width;
    info.FileHeight = info.Height;
    info.FileBytesPerPlane = int(std::min<size_t>(picture.samplesInRow() * picture.sampleBytes(), INT32_MAX));
    info.FileBitsPerPlane = picture.frame.bits_per_sample;
    info.FileNumberOfPlanes = picture.frame.component_count;
    if (const short stop = InitializeReadBlock(context, &info))
        return stop;

    // The buffer holds the entire decoded picture, because a planar one has the components of a
    // single row spread over all its planes.
    const int64_t size = int64_t(picture.samplesInRow()) * info.Height * picture.sampleBytes();
    const PixelBlock samples(tvkPixelsAllock(size));
    if (!samples)
        return tvkNoMemory;
    // A stride of 0 asks for rows without padding, which the positions computed in takeRow rely
    // on.
    if (library.charls_jpegls_decoder_decode_to_buffer(decoder, samples.get(), size_t(size), 0) != success)
        return tvkReadError;
    for (size_t y = 0; y < picture.frame.height; ++y) {
        if (picture.sampleBytes() == 1)
            takeRow(picture, samples.get(), y, info.Buffer);
        else
            takeRow(picture, reinterpret_cast<const uint16_t*>(samples.get()), y, info.Buffer);
        if (const short stop = ReadBlock(context, -1, -1, 1))
            return stop;
    }
    return tvkOk;
}

void ExitJpegLs()
{
    codec.close();
}

}  // namespace

short LoadJpegLs(_tvk_iostream_* stream, _ld_fileio* context)
{
    const Functions* const library = codec.get();
    if (!library)
        return tvkNotRecognised;
    // The second type is there because the destroy function takes a pointer to a const decoder.
    const RuntimeOwned<charls_jpegls_decoder, const charls_jpegls_decoder> decoder(
        library->charls_jpegls_decoder_create(), library->charls_jpegls_decoder_destroy);
    if (!decoder)
        return tvkNoMemory;
    const ByteReader stored(stream);
    ByteWriter file;
    // The stream is copied as a whole so that the marker can follow it. A file that already ends
    // with its own marker just gets a second one.
    file.put(stored.data(), stored.left());
    file.be16(endMarker);
    Picture picture;
    // A header that cannot be read means that this is no JPEG-LS file. After a good header,
    // loadPicture decides the result.
    return readHeader(*library, decoder.get(), file, &picture)
               ? loadPicture(*library, decoder.get(), picture, context)
               : short(tvkNotRecognised);
}

// The format stays in the table without the library; its files are then reported as unreadable.
extern const FormatRows jpegLsFormats = {
    formatRow("jls", "Jpeg-LS", "jls").reads(LoadJpegLs).onExit(ExitJpegLs),
};
