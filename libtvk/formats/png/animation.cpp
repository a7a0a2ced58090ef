// Animated PNG files. libpng does not support them, so each frame is given to it as a PNG file of its own.
#include <algorithm>
#include <climits>

#include "libtvk/formats/png/parts.h"

namespace {

// With any other value the frame's pixels stay as they are.
enum Disposal { DisposeClear = 1, DisposeRestore = 2 };

struct Frame {
    // The file has 32-bit numbers here; in 64 bits the sum of a position and a size cannot
    // overflow.
    int64_t width, height, x, y;
    int disposal;  // what happens to its area before the next frame
    bool blends;

    int64_t rowBytes() const { return width * 4; }
};

// Returns the frame as rows of 8-bit red, green, blue and alpha, or null if anything fails. The
// size in the frame must be that of the file's header; startFrame takes both from the same bytes.
PixelBlock decode(const PngBytes& file, const Frame& frame)
{
    PixelBlock pixels(tvkPixelsAllock(frame.height * frame.rowBytes()));
    const MemoryStream stream(file.data(), file.size());
    PngDecoder decoder(stream);
    if (!pixels || !decoder.ready())
        return nullptr;
    const size_t rowBytes = size_t(frame.rowBytes());
    // An error in libpng leaves this function by longjmp, so it must not hold objects that need a
    // destructor. The pixels therefore belong to the code around it.
    const bool whole = decoder.run([&] {
        const png_structp png = decoder.png;
        png_read_info(png, decoder.info);
        // Together these turn each kind of PNG pixel into four bytes: palettes, low depths and
        // transparent colours are expanded, 16 bits cut to 8, grey is made into three colours, and
        // a missing alpha becomes 255.
        png_set_expand(png);
        png_set_strip_16(png);
        png_set_gray_to_rgb(png);
        png_set_add_alpha(png, 255, PNG_FILLER_AFTER);
        const int passes = png_set_interlace_handling(png);
        png_read_update_info(png, decoder.info);
        // The rows are written without any other check of their length, so a different size would
        // run past the buffer.
        if (png_get_rowbytes(png, decoder.info) != rowBytes)
            png_error(png, "Not a picture with alpha");
        // An interlaced picture takes several passes over the same rows, each adding pixels to
        // those already there. Reading stops after the last row, so the file needs no IEND chunk.
        for (int pass = 0; pass < passes; ++pass)
            for (int64_t y = 0; y < frame.height; ++y)
                png_read_row(png, &pixels[size_t(y) * rowBytes], nullptr);
    });
    return whole ? std::move(pixels) : nullptr;
}

// Puts one row over another, with colours that are not multiplied by their alpha. The weights are
// scaled by 255: alpha 128 over an opaque pixel gives 32640 and 32385, sum 65025, so a level of
// 200 over 100 becomes 150 and the alpha stays 255. Where both are transparent the sum is 0, and
// the colours are left alone to avoid dividing by it.
void blend(const unsigned char* from, unsigned char* to, int64_t pixels)
{
    for (; pixels > 0; --pixels, from += 4, to += 4) {
        const int added = from[3] * 255, left = to[3] * (255 - from[3]), sum = added + left;
        for (int c = 0; sum > 0 && c < 3; ++c)
            to[c] = (unsigned char)((from[c] * added + to[c] * left + sum / 2) / sum);
        to[3] = (unsigned char)((sum + 127) / 255);
    }
}

// The picture that the frames build up. Each draw is to be followed by dispose with the same frame
// before the next draw, because m_under holds the pixels of one frame only.
class Canvas {
public:
    Canvas(int width, int height)
        : m_width(width), m_height(height), m_pixels(tvkPixelsAllock(int64_t(width) * height * 4))
    {
        if (m_pixels)
            memset(m_pixels.get(), 0, size_t(width) * size_t(height) * 4);
    }

    bool ready() const { return m_pixels != nullptr; }
    PixelBlock take() { return std::move(m_pixels); }

    bool draw(const Frame& frame, const PngBytes& file, bool blends)
    {
        // This keeps every address from place inside the canvas, and limits the frame's size
        // before memory is taken for it.
        if (frame.x + frame.width > m_width || frame.y + frame.height > m_height)
            return false;
        const PixelBlock pixels = decode(file, frame);
        // Null unless the frame is to be undone, so the loop below can use it as a flag.
        m_under.reset(frame.disposal == DisposeRestore ? tvkPixelsAllock(frame.height * frame.rowBytes())
                                                       : nullptr);
        if (!pixels || (frame.disposal == DisposeRestore && !m_under))
            return false;
        for (int64_t y = 0; y < frame.height; ++y) {
            const unsigned char* const from = &pixels[size_t(y * frame.rowBytes())];
            unsigned char* const to = place(frame, y);
            // Has to be saved before the row is overwritten.
            if (m_under)
                memcpy(&m_under[size_t(y * frame.rowBytes())], to, size_t(frame.rowBytes()));
            if (blends)
                blend(from, to, frame.width);
            else
                memcpy(to, from, size_t(frame.rowBytes()));
        }
        return true;
    }

    // Applies the frame's disposal before the next frame is drawn.
    void dispose(const Frame& frame)
    {
        for (int64_t y = 0; y < frame.height; ++y)
            if (frame.disposal == DisposeClear)
                memset(place(frame, y), 0, size_t(frame.rowBytes()));
            else if (frame.disposal == DisposeRestore)
                memcpy(place(frame, y), &m_under[size_t(y * frame.rowBytes())], size_t(frame.rowBytes()));
    }

private:
    unsigned char* place(const Frame& frame, int64_t y)
    {
        return &m_pixels[size_t(((frame.y + y) * m_width + frame.x) * 4)];
    }

    int64_t m_width, m_height;
    PixelBlock m_pixels, m_under;  // m_under: what the last frame covered, kept for DisposeRestore
};

// Parses an fcTL chunk and begins the frame's PNG file: the picture's header with the frame's size.
bool startFrame(const PngBytes& control, PngBytes header, const PngBytes& colours, Frame* frame,
                PngBytes* file)
{
    // Also fails for a frame that comes before the header, as that is still empty then.
    if (control.size() != 26 || header.size() != 13)
        return false;
    ByteReader reader(control.data(), control.size());
    reader.skip(4);
    // The header begins with width and height, as the control data do after their sequence number.
    // Its other five bytes, such as depth and colour type, hold for all frames.
    memcpy(header.data(), reader.data(), 8);
    frame->width = reader.be32();
    frame->height = reader.be32();
    frame->x = reader.be32();
    frame->y = reader.be32();
    reader.skip(4);  // delay
    frame->disposal = reader.u8();
    frame->blends = reader.u8() == 1;
    *file = pngNewFile();
    pngAddChunk(file, be32Of("IHDR"), header.data(), header.size());
    // These are complete chunks already, and must stand before the image data.
    file->insert(file->end(), colours.begin(), colours.end());
    return true;
}

bool addImageData(PngChunks* chunks, PngBytes* data, PngBytes* file)
{
    // The data of an fdAT chunk begin with a sequence number, which an IDAT chunk does not have.
    const size_t numberSize = chunks->type() == be32Of("fdAT") ? 4 : 0;
    if (!chunks->read(data) || data->size() < numberSize ||
        int64_t(file->size() + data->size()) > tvkMemoryLimit)
        return false;
    pngAddChunk(file, be32Of("IDAT"), data->data() + numberSize, data->size() - numberSize);
    return true;
}

}  // namespace

int pngCountFrames(_tvk_iostream_* stream, int64_t start)
{
    PngBytes control;
    PngChunks chunks(stream, start + pngSignatureSize);
    // The search ends at the image data, since the count has to stand before them.
    while (chunks.next() && chunks.type() != be32Of("IDAT"))
        if (chunks.type() == be32Of("acTL")) {
            chunks.read(&control);
            return int(std::min<uint32_t>(ByteReader(control.data(), control.size()).be32(), INT_MAX));
        }
    return 1;
}

// Draws the frames from the first to the wanted one, counted from 0, because each may build on
// what the others left. Null if the file ends or fails before that.
PixelBlock pngComposeFrame(_tvk_iostream_* stream, int64_t start, int width, int height, int wanted)
{
    Canvas canvas(width, height);
    if (!canvas.ready())
        return nullptr;
    Frame frame;
    int drawn = 0;
    PngBytes header, colours, data;
    PngBytes file;  // empty while no frame is open; image data then are only the default image
    PngChunks chunks(stream, start + pngSignatureSize);
    while (chunks.next()) {
        const uint32_t type = chunks.type();
        // A frame has no end mark of its own; it is complete when the next one or the end of the
        // file comes.
        if (!file.empty() && (type == be32Of("fcTL") || type == be32Of("IEND"))) {
            if (!canvas.draw(frame, file, frame.blends && drawn > 0))
                return nullptr;
            // Returned before the disposal, which only prepares the canvas for the next frame.
            if (drawn++ == wanted)
                return canvas.take();
            canvas.dispose(frame);
            file.clear();
        }
        switch (type) {
            case be32Of("IHDR"):
                if (!chunks.read(&header))
                    return nullptr;
                break;
            case be32Of("PLTE"):
            case be32Of("tRNS"):
                if (!chunks.read(&data))
                    return nullptr;
                // Kept as finished chunks, for startFrame to copy into each frame's file.
                pngAddChunk(&colours, type, data.data(), data.size());
                break;
            case be32Of("fcTL"):
                if (!chunks.read(&data) || !startFrame(data, header, colours, &frame, &file))
                    return nullptr;
                break;
            case be32Of("IDAT"):
            case be32Of("fdAT"):
                if (!file.empty() && !addImageData(&chunks, &data, &file))
                    return nullptr;
                break;
        }
    }
    return nullptr;
}
