// JPEG 2000 through OpenJPEG.
#pragma once

#include <openjpeg.h>

#include "libtvk/core/process/runtimelibrary.h"

// Each entry names an OpenJPEG function that the loader and writer call through an object of this
// type, as in library.opj_encode(...). A call to another OpenJPEG function needs its own entry
// here first.
struct Jp2kFunctions : RuntimeFunctions {
    using RuntimeFunctions::RuntimeFunctions;
    TVK_FUNCTION(opj_stream_create)
    TVK_FUNCTION(opj_stream_destroy)
    TVK_FUNCTION(opj_stream_set_user_data)
    TVK_FUNCTION(opj_stream_set_user_data_length)
    TVK_FUNCTION(opj_stream_set_read_function)
    TVK_FUNCTION(opj_stream_set_write_function)
    TVK_FUNCTION(opj_stream_set_skip_function)
    TVK_FUNCTION(opj_stream_set_seek_function)
    TVK_FUNCTION(opj_destroy_codec)
    TVK_FUNCTION(opj_codec_set_threads)
    TVK_FUNCTION(opj_image_destroy)

    TVK_FUNCTION(opj_create_decompress)
    TVK_FUNCTION(opj_set_default_decoder_parameters)
    TVK_FUNCTION(opj_setup_decoder)
    TVK_FUNCTION(opj_read_header)
    TVK_FUNCTION(opj_set_decoded_resolution_factor)
    TVK_FUNCTION(opj_decode)

    TVK_FUNCTION(opj_create_compress)
    TVK_FUNCTION(opj_set_default_encoder_parameters)
    TVK_FUNCTION(opj_setup_encoder)
    TVK_FUNCTION(opj_image_create)
    TVK_FUNCTION(opj_start_compress)
    TVK_FUNCTION(opj_encode)
    TVK_FUNCTION(opj_end_compress)
};
// Shared by all JPEG 2000 code, and defined in stream.cpp. Its get() can yield null when there is
// no OpenJPEG to use, so callers must test the result before the first call through it.
extern RuntimeLibrary<Jp2kFunctions> jp2kLibrary;

// Wraps an open file in an OpenJPEG stream.
RuntimeOwned<opj_stream_t> jp2kOpen(const Jp2kFunctions& library, _tvk_iostream_* stream, bool forReading);

// The picture must start at the first byte of the stream and extend to its end.
short LoadJp2k(_tvk_iostream_* stream, _ld_fileio* context);

uint32_t jp2kBeside(FileBytes& file);

// Returns tvkWrongType for pictures that are neither grey nor true colour; otherwise it returns
// whatever tvkWriteFile makes of the encoding.
short SaveJp2k(const char* path, _sv_fileio* context);
void Jp2kGetFormat(_tvk_savetype* types);
