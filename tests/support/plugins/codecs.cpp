// Stubs for codecs that are not available everywhere. A stub FLIF file holds raw pixels; a packed file is a
// three-letter signature followed by the original file.
#include <cstdio>
#include <cstring>
#include <string>
#include <vector>

#include "libtvk/formats-outside/flif.h"
#include "libtvk/formats-outside/packjpg.h"
#include "libtvk/formats-outside/rawzor.h"

// Pixels take four bytes each and rows follow one another without padding: in a 5 x 2 picture, 40
// bytes in all, row(1) begins at byte 20. The vector starts out zeroed.
struct FLIF_IMAGE {
    uint32_t width, height;
    std::vector<char> pixels;

    FLIF_IMAGE(uint32_t w, uint32_t h) : width(w), height(h), pixels(size_t(w) * h * 4) {}
    char* row(uint32_t y) { return &pixels[size_t(y) * width * 4]; }
};

struct FLIF_DECODER {
    std::vector<FLIF_IMAGE> images;
};

struct FLIF_ENCODER {
    std::vector<FLIF_IMAGE> images;
    int loss = 0;
};

namespace {

// Gives an empty string when the file cannot be opened, so callers can't tell a missing file from
// an empty one. The int keeps EOF apart from the byte 0xFF.
std::string readFile(const char* path)
{
    std::string text;
    if (FILE* const file = fopen(path, "rb")) {
        for (int c; (c = getc(file)) != EOF;)
            text += char(c);
        fclose(file);
    }
    return text;
}

bool writeFile(const char* path, const std::string& text)
{
    FILE* const file = fopen(path, "wb");
    const bool written = file && fwrite(text.data(), 1, text.size(), file) == text.size();
    // fclose comes before the test of written, so the file is closed even after a short write, and
    // an error while flushing counts as failure too.
    return file && !fclose(file) && written;
}

const size_t headSize = 8;  // signature, channels, depth, width - 1, height - 1

}  // namespace

FLIF_DECODER* flif_create_decoder()
{
    return new FLIF_DECODER;
}
void flif_destroy_decoder(FLIF_DECODER* decoder)
{
    delete decoder;
}
int32_t flif_decoder_decode_file(FLIF_DECODER* decoder, const char* path)
{
    const std::string file = readFile(path);
    FLIF_IMAGE image(uint32_t(file[6]) + 1, uint32_t(file[7]) + 1);
    // A 5 x 2 picture needs exactly 8 + 40 = 48 bytes. For another length the decoder keeps the
    // images it had.
    if (file.size() != headSize + image.pixels.size())
        return 0;
    memcpy(image.pixels.data(), &file[headSize], image.pixels.size());
    // A digit such as '4' sorts below 'Q' and gives one image. From 'Q' on, the same pixels are
    // delivered twice, as two frames.
    const bool isAnimated = file[4] >= 'Q';
    decoder->images.assign(isAnimated ? 2 : 1, image);
    return 1;
}
size_t flif_decoder_num_images(FLIF_DECODER* decoder)
{
    return decoder->images.size();
}
FLIF_IMAGE* flif_decoder_get_image(FLIF_DECODER* decoder, size_t index)
{
    // The decoder keeps ownership: the pointer ends with the next decoding or with the decoder,
    // and must not go to flif_destroy_image.
    return &decoder->images[index];
}
uint32_t flif_image_get_width(FLIF_IMAGE* image)
{
    return image->width;
}
uint32_t flif_image_get_height(FLIF_IMAGE* image)
{
    return image->height;
}
void flif_image_read_row_RGBA8(FLIF_IMAGE* image, uint32_t row, void* buffer, size_t size)
{
    memcpy(buffer, image->row(row), size);
}

FLIF_ENCODER* flif_create_encoder()
{
    return new FLIF_ENCODER;
}
void flif_destroy_encoder(FLIF_ENCODER* encoder)
{
    delete encoder;
}
void flif_encoder_set_lossy(FLIF_ENCODER* encoder, int32_t loss)
{
    encoder->loss = loss;
}
void flif_encoder_set_learn_repeat(FLIF_ENCODER*, uint32_t) {}
void flif_encoder_add_image(FLIF_ENCODER* encoder, FLIF_IMAGE* image)
{
    // Stores a copy, so the caller still has to destroy its own image and may do so at once.
    encoder->images.push_back(*image);
}
int32_t flif_encoder_encode_file(FLIF_ENCODER* encoder, const char* path)
{
    const FLIF_IMAGE& image = encoder->images.at(0);
    // Any loss other than 0 makes encoding fail before the target file is created.
    if (encoder->loss)
        return 0;
    // Six characters and two size bytes make up headSize. Width 5 is stored as 4, and the decoder
    // adds the 1 again.
    return writeFile(path, "FLIF41" + std::string{char(image.width - 1), char(image.height - 1)} +
                               std::string(image.pixels.begin(), image.pixels.end()));
}
FLIF_IMAGE* flif_create_image(uint32_t width, uint32_t height)
{
    return new FLIF_IMAGE(width, height);
}
void flif_destroy_image(FLIF_IMAGE* image)
{
    delete image;
}
void flif_image_write_row_RGBA8(FLIF_IMAGE* image, uint32_t row, const void* buffer, size_t size)
{
    memcpy(image->row(row), buffer, size);
}

bool convert_packJPG(const char* source, const char* target, char*)
{
    const std::string file = readFile(source);
    // substr(3) would throw for a shorter file, but it is reached only once the three letters have
    // matched.
    return !file.compare(0, 3, "PJG") && writeFile(target, file.substr(3));
}

int m_rwz_check(const void* data, int size, int* rawSize)
{
    *rawSize = size - 3;
    // 0 means accepted. The size test comes first so that memcmp doesn't read past a short buffer.
    return size < 3 || memcmp(data, "RWZ", 3);
}
int m_rwz_decompress(const void* data, int, void* raw, int rawSize)
{
    memcpy(raw, static_cast<const char*>(data) + 3, size_t(rawSize));
    return 0;
}
int m_rwz_get_meta_and_thumbnail(const void* data, int size, void* raw, int rawSize)
{
    // The "thumbnail" is the first quarter of the unpacked bytes: 10 of 40.
    return m_rwz_decompress(data, size, raw, rawSize / 4);
}
