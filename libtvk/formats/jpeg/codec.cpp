#include "libtvk/formats/jpeg/codec.h"

#include <algorithm>

#include <jerror.h>

#include "libtvk/core/bitmap/memory.h"
#include "libtvk/formats/jpeg/memory.h"

namespace {

// Each scan goes over the whole picture, and a few bytes are enough for one: a small file could keep a
// processor busy for hours. Real files have about ten.
const int mostScans = 100;

// libjpeg walks its whole list of saved markers to append one: a megabyte of minimal markers would keep it
// busy for minutes. Real files have a few hundred at most.
const int mostMarkers = 10000;

// Extraneous bytes tolerated before a marker. Damaged pictures leave 24 or more.
const int mostPadding = 16;

const int rowsPerCall = 16;

// The first read is small, since only the header may be wanted. Later ones are large, because libjpeg decodes
// the last 3 KB of each piece on its slow path.
const size_t firstPiece = 1 << 16, largestPiece = 1 << 18;
const size_t pieceWritten = 1 << 16;

void jumpBack(j_common_ptr jpeg)
{
    static_cast<JpegErrors*>(jpeg->err)->target.jump();
}

// Whether some coefficients of a progressive file still lack bits.
bool awaitsScans(const jpeg_decompress_struct& jpeg)
{
    for (int i = 0; jpeg.coef_bits && i < jpeg.num_components; ++i)
        if (std::count(jpeg.coef_bits[i], jpeg.coef_bits[i] + DCTSIZE2, 0) < DCTSIZE2)
            return true;
    return false;
}

// libjpeg's message callback: a trace for every marker, and warnings about damage.
void noteMessage(j_common_ptr jpeg, int)
{
    JpegErrors& errors = *static_cast<JpegErrors*>(jpeg->err);
    switch (errors.msg_code) {
        case JTRC_MISC_MARKER:
            if (++errors.markers > mostMarkers)
                ERREXIT(jpeg, JERR_EOI_EXPECTED);
            break;
        case JWRN_HIT_MARKER:
        case JWRN_HUFF_BAD_CODE:
        case JWRN_ARITH_BAD_CODE:
        case JWRN_MUST_RESYNC:
            errors.dataMissing = true;
            break;
        case JWRN_JPEG_EOF:  // between two scans, no other warning follows
            errors.dataMissing |= awaitsScans(*reinterpret_cast<j_decompress_ptr>(jpeg));
            break;
        case JWRN_EXTRANEOUS_DATA:
            // Damage often shows only as leftover bytes. But cameras pad intact pictures with a few.
            errors.dataMissing |= errors.msg_parm.i[0] > mostPadding;
    }
}

void refuseEndlessScans(j_common_ptr common)
{
    const j_decompress_ptr jpeg = reinterpret_cast<j_decompress_ptr>(common);
    if (jpeg->input_scan_number > mostScans)
        ERREXIT(jpeg, JERR_EOI_EXPECTED);
}

}  // namespace

JpegCodec::JpegCodec() : m_errors()
{
    jpeg_std_error(&m_errors);
    m_errors.error_exit = jumpBack;
    m_errors.emit_message = noteMessage;
    m_errors.output_message = [](j_common_ptr) {};
}

JpegDecoder::JpegDecoder()
{
    jpeg.err = &m_errors;
    m_ready = run([this] { jpeg_create_decompress(&jpeg); });
    if (!m_ready)
        return;
    jpeg.mem->max_memory_to_use = long(tvkMemoryLimit);
    m_progress.progress_monitor = refuseEndlessScans;
    jpeg.progress = &m_progress;
}

void JpegDecoder::open(FILE* file)
{
    m_source.file = file;
    m_source.begun = false;
    m_source.bytes_in_buffer = 0;
    if (!m_source.buffer)
        m_source.buffer.reset(new JOCTET[largestPiece]);
    m_source.init_source = m_source.term_source = [](j_decompress_ptr) {};
    m_source.fill_input_buffer = fill;
    m_source.skip_input_data = skip;
    m_source.resync_to_restart = jpeg_resync_to_restart;
    jpeg.src = &m_source;
}

bool JpegDecoder::readHeader(const void* data, size_t size)
{
    return run([=] {
        my_jpeg_stdio_src(&jpeg, data, size);
        jpeg_read_header(&jpeg, TRUE);
    });
}

boolean JpegDecoder::fill(j_decompress_ptr jpeg)
{
    Source* const source = static_cast<Source*>(jpeg->src);
    JOCTET* const buffer = source->buffer.get();
    size_t size = fread(buffer, 1, source->begun ? largestPiece : firstPiece, source->file);
    if (size == 0) {
        if (!source->begun)
            ERREXIT(jpeg, JERR_INPUT_EMPTY);
        // A picture that is cut short ends here; libjpeg fills the missing part.
        WARNMS(jpeg, JWRN_JPEG_EOF);
        buffer[0] = 0xFF;
        buffer[1] = JPEG_EOI;
        size = 2;
    }
    source->begun = true;
    source->next_input_byte = buffer;
    source->bytes_in_buffer = size;
    return TRUE;
}

void JpegDecoder::skip(j_decompress_ptr jpeg, long bytes)
{
    jpeg_source_mgr& source = *jpeg->src;
    while (bytes > long(source.bytes_in_buffer)) {
        bytes -= long(source.bytes_in_buffer);
        fill(jpeg);
    }
    if (bytes > 0) {
        source.next_input_byte += bytes;
        source.bytes_in_buffer -= size_t(bytes);
    }
}

bool JpegDecoder::readRows(unsigned char* rows, size_t rowBytes, int count)
{
    return run([=] {
        const JDIMENSION end = std::min(jpeg.output_height, jpeg.output_scanline + JDIMENSION(count));
        unsigned char* next = rows;
        while (jpeg.output_scanline < end) {
            JSAMPROW places[rowsPerCall];
            const int wanted = std::min(rowsPerCall, int(end - jpeg.output_scanline));
            for (int i = 0; i < wanted; ++i)
                places[i] = next + i * rowBytes;
            next += jpeg_read_scanlines(&jpeg, places, JDIMENSION(wanted)) * rowBytes;
        }
    });
}

JpegEncoder::JpegEncoder()
{
    jpeg.err = &m_errors;
    m_ready = run([this] { jpeg_create_compress(&jpeg); });
}

void JpegEncoder::open(FILE* file)
{
    m_destination.file = file;
    if (!m_destination.buffer)
        m_destination.buffer.reset(new JOCTET[pieceWritten]);
    m_destination.next_output_byte = m_destination.buffer.get();
    m_destination.free_in_buffer = pieceWritten;
    m_destination.init_destination = [](j_compress_ptr) {};
    m_destination.empty_output_buffer = [](j_compress_ptr jpeg) -> boolean {
        flush(jpeg, pieceWritten);
        return TRUE;
    };
    m_destination.term_destination = [](j_compress_ptr jpeg) {
        flush(jpeg, pieceWritten - jpeg->dest->free_in_buffer);
    };
    jpeg.dest = &m_destination;
}

void JpegEncoder::flush(j_compress_ptr jpeg, size_t size)
{
    Destination* const destination = static_cast<Destination*>(jpeg->dest);
    if (fwrite(destination->buffer.get(), 1, size, destination->file) != size)
        ERREXIT(jpeg, JERR_FILE_WRITE);
    destination->next_output_byte = destination->buffer.get();
    destination->free_in_buffer = pieceWritten;
}

bool JpegEncoder::writeRows(const unsigned char* rows, size_t rowBytes, int count)
{
    return run([=] {
        const JDIMENSION end = std::min(jpeg.image_height, jpeg.next_scanline + JDIMENSION(count));
        const unsigned char* next = rows;
        while (jpeg.next_scanline < end) {
            JSAMPROW places[rowsPerCall];
            const int given = std::min(rowsPerCall, int(end - jpeg.next_scanline));
            for (int i = 0; i < given; ++i)
                places[i] = const_cast<JSAMPROW>(next + i * rowBytes);
            next += jpeg_write_scanlines(&jpeg, places, JDIMENSION(given)) * rowBytes;
        }
    });
}
