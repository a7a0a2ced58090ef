// HEIF pictures, HEIC and AVIF among them, through libheif.
#pragma once

#include <libheif/heif.h>

#include "libtvk/core/process/runtimelibrary.h"

struct HeifFunctions : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(heif_context_alloc)
    TVK_FUNCTION(heif_context_free)
    TVK_FUNCTION(heif_image_release)
    TVK_FUNCTION(heif_image_handle_release)

    TVK_FUNCTION(heif_context_set_maximum_image_size_limit)
    TVK_FUNCTION(heif_context_set_max_decoding_threads)
    TVK_FUNCTION(heif_context_read_from_reader)
    TVK_FUNCTION(heif_context_get_primary_image_ID)
    TVK_FUNCTION(heif_context_get_primary_image_handle)
    TVK_FUNCTION(heif_image_handle_get_width)
    TVK_FUNCTION(heif_image_handle_get_height)
    TVK_FUNCTION(heif_image_handle_get_ispe_width)
    TVK_FUNCTION(heif_image_handle_get_ispe_height)
    TVK_FUNCTION(heif_image_handle_get_luma_bits_per_pixel)
    TVK_FUNCTION(heif_image_handle_get_number_of_auxiliary_images)
    TVK_FUNCTION(heif_image_handle_has_alpha_channel)
    TVK_FUNCTION(heif_image_handle_is_premultiplied_alpha)
    TVK_FUNCTION(heif_image_handle_get_raw_color_profile_size)
    TVK_FUNCTION(heif_image_handle_get_raw_color_profile)
    TVK_FUNCTION(heif_image_handle_get_nclx_color_profile)
    TVK_FUNCTION(heif_image_handle_get_list_of_metadata_block_IDs)
    TVK_FUNCTION(heif_image_handle_get_metadata_type)
    TVK_FUNCTION(heif_image_handle_get_metadata_size)
    TVK_FUNCTION(heif_image_handle_get_metadata)
    TVK_FUNCTION(heif_image_handle_get_list_of_thumbnail_IDs)
    TVK_FUNCTION(heif_image_handle_get_thumbnail)
    TVK_FUNCTION(heif_decode_image)
    TVK_FUNCTION(heif_image_get_width)
    TVK_FUNCTION(heif_image_get_height)
    TVK_FUNCTION(heif_image_get_plane_readonly)

    TVK_FUNCTION(heif_have_encoder_for_format)
    TVK_FUNCTION(heif_context_get_encoder_for_format)
    TVK_FUNCTION(heif_encoder_release)
    TVK_FUNCTION(heif_encoder_set_lossless)
    TVK_FUNCTION(heif_encoder_set_lossy_quality)
    TVK_FUNCTION(heif_encoder_set_logging_level)
    TVK_FUNCTION(heif_encoder_set_parameter)
    TVK_FUNCTION(heif_image_create)
    TVK_FUNCTION(heif_image_add_plane)
    TVK_FUNCTION(heif_image_get_plane)
    TVK_FUNCTION(heif_image_set_raw_color_profile)
    TVK_FUNCTION(heif_image_set_nclx_color_profile)
    TVK_FUNCTION(heif_nclx_color_profile_alloc)
    TVK_FUNCTION(heif_nclx_color_profile_free)
    TVK_FUNCTION(heif_encoding_options_alloc)
    TVK_FUNCTION(heif_encoding_options_free)
    TVK_FUNCTION(heif_context_encode_image)
    TVK_FUNCTION(heif_context_add_exif_metadata)
    TVK_FUNCTION(heif_context_add_XMP_metadata)
    TVK_FUNCTION(heif_context_write)
};
extern RuntimeLibrary<HeifFunctions> heifLibrary;

inline bool failed(const heif_error& error)
{
    return error.code != heif_error_Ok;
}

// Blank pictures need next to no bytes, but none has this size. For AVIF files too.
short heifRefuseBomb(_ld_fileio* context, const _ld_info& info);
short LoadHeif(_tvk_iostream_* stream, _ld_fileio* context);
// For AVIF files too.
uint32_t heifBeside(FileBytes& file);
short SaveHeif(const char* path, _sv_fileio* context);
bool HeifHasEncoder();
void HeifGetFormat(_tvk_savetype* types);
