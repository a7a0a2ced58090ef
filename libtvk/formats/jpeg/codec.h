// C++ wrappers for libjpeg's decoder and encoder. For whole pictures in memory see also memory.h.
#pragma once

#include <cstddef>
#include <cstdio>
#include <memory>

#include <jpeglib.h>

#include "libtvk/core/jumptarget.h"

struct JpegErrors : jpeg_error_mgr {
    JumpTarget target;
    int markers;
    bool dataMissing;  // coded data are damaged or end early, and libjpeg has made up the rest
};

class JpegCodec {
public:
    JpegCodec(const JpegCodec&) = delete;
    JpegCodec& operator=(const JpegCodec&) = delete;

    // Every libjpeg call must go through here. False when libjpeg raises an error.
    template <class Steps>
    bool run(const Steps& steps)
    {
        return m_ready && m_errors.target.run(steps);
    }
    // Why the last run() failed: a code from jerror.h.
    int error() const { return m_errors.msg_code; }
    bool dataMissing() const { return m_errors.dataMissing; }

protected:
    JpegCodec();
    ~JpegCodec() = default;

    JpegErrors m_errors;
    bool m_ready = true;  // false when libjpeg's initialisation failed
};

class JpegDecoder : public JpegCodec {
public:
    JpegDecoder();
    ~JpegDecoder() { jpeg_destroy_decompress(&jpeg); }

    // Reads from the file's present position on.
    void open(FILE* file);
    // Reads the header of a file in memory. The data must stay valid while the decoder is used.
    bool readHeader(const void* data, size_t size);
    // Decodes up to `count` further rows and stores them rowBytes apart.
    bool readRows(unsigned char* rows, size_t rowBytes, int count);

    jpeg_decompress_struct jpeg = {};

private:
    struct Source : jpeg_source_mgr {
        FILE* file;
        std::unique_ptr<JOCTET[]> buffer;
        bool begun;
    };
    static boolean fill(j_decompress_ptr jpeg);
    static void skip(j_decompress_ptr jpeg, long bytes);

    Source m_source = {};
    jpeg_progress_mgr m_progress = {};
};

class JpegEncoder : public JpegCodec {
public:
    JpegEncoder();
    ~JpegEncoder() { jpeg_destroy_compress(&jpeg); }

    // Writes from the file's present position on.
    void open(FILE* file);
    bool writeRows(const unsigned char* rows, size_t rowBytes, int count);

    jpeg_compress_struct jpeg = {};

private:
    struct Destination : jpeg_destination_mgr {
        FILE* file;
        std::unique_ptr<JOCTET[]> buffer;
    };
    static void flush(j_compress_ptr jpeg, size_t size);

    Destination m_destination = {};
};
