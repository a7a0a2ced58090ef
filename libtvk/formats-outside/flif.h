// The part of the FLIF API that is used here.
#pragma once

#include <cstddef>
#include <cstdint>

// These types stay incomplete: they are handled only through pointers that the library gives out.
struct FLIF_DECODER;
struct FLIF_ENCODER;
struct FLIF_IMAGE;

extern "C" {

// C linkage keeps the names unmangled, as the lookup by name needs them.
FLIF_DECODER* flif_create_decoder();
void flif_destroy_decoder(FLIF_DECODER* decoder);  // also destroys its images
// Zero means failure.
int32_t flif_decoder_decode_file(FLIF_DECODER* decoder, const char* path);
size_t flif_decoder_num_images(FLIF_DECODER* decoder);
// The result must not be passed to flif_destroy_image.
FLIF_IMAGE* flif_decoder_get_image(FLIF_DECODER* decoder, size_t index);
uint32_t flif_image_get_width(FLIF_IMAGE* image);
uint32_t flif_image_get_height(FLIF_IMAGE* image);
void flif_image_read_row_RGBA8(FLIF_IMAGE* image, uint32_t row, void* buffer, size_t size);

FLIF_ENCODER* flif_create_encoder();
void flif_destroy_encoder(FLIF_ENCODER* encoder);
// The loss is 100 less the quality, so larger values mean a poorer picture.
void flif_encoder_set_lossy(FLIF_ENCODER* encoder, int32_t loss);
void flif_encoder_set_learn_repeat(FLIF_ENCODER* encoder, uint32_t repeats);
void flif_encoder_add_image(FLIF_ENCODER* encoder, FLIF_IMAGE* image);  // copies the image
int32_t flif_encoder_encode_file(FLIF_ENCODER* encoder, const char* path);
// The caller destroys this image itself, even after adding it to an encoder.
FLIF_IMAGE* flif_create_image(uint32_t width, uint32_t height);
void flif_destroy_image(FLIF_IMAGE* image);
void flif_image_write_row_RGBA8(FLIF_IMAGE* image, uint32_t row, const void* buffer, size_t size);
}
