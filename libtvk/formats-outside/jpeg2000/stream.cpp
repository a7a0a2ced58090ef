/*
 * Lets OpenJPEG work on an already open C file through four callbacks for reading, writing,
 * skipping and seeking. jp2kOpen creates the OpenJPEG stream and registers the callbacks together
 * with the file, which OpenJPEG then passes back to them as their last argument. All four move the
 * same file position, so they must run one after another.
 */
#include "libtvk/formats-outside/jpeg2000/jpeg2000.h"

namespace {

// OpenJPEG expects this value from the read and write callbacks on failure. The type is unsigned,
// so it is the largest possible size and cannot be mistaken for a byte count.
const OPJ_SIZE_T failed = OPJ_SIZE_T(-1);

FILE* fileOf(void* stream)
{
    return static_cast<_tvk_iostream_*>(stream)->File;
}

// Returning 0 at the end of the file would make OpenJPEG retry forever.
OPJ_SIZE_T readBytes(void* buffer, OPJ_SIZE_T size, void* stream)
{
    // A short read is passed on as it is: with 10 bytes left and 100 wanted, this call returns 10
    // and only the next one returns failed.
    const size_t read = fread(buffer, 1, size, fileOf(stream));
    return read ? read : failed;
}

OPJ_SIZE_T writeBytes(void* buffer, OPJ_SIZE_T size, void* stream)
{
    // A partial write, such as on a full disk, counts as a complete failure.
    return fwrite(buffer, 1, size, fileOf(stream)) == size ? size : failed;
}

OPJ_OFF_T skipBytes(OPJ_OFF_T size, void* stream)
{
    // OpenJPEG wants the distance skipped, not the new position.
    return fseeko(fileOf(stream), size, SEEK_CUR) ? -1 : size;
}

OPJ_BOOL seekTo(OPJ_OFF_T position, void* stream)
{
    // fseeko returns 0 on success, hence the negation.
    return !fseeko(fileOf(stream), position, SEEK_SET);
}

}  // namespace

RuntimeLibrary<Jp2kFunctions> jp2kLibrary("openjp2");

RuntimeOwned<opj_stream_t> jp2kOpen(const Jp2kFunctions& library, _tvk_iostream_* stream, bool forReading)
{
    const size_t bufferSize = 1 << 20;
    RuntimeOwned<opj_stream_t> opened(library.opj_stream_create(bufferSize, forReading),
                                      library.opj_stream_destroy);
    if (!opened)
        return opened;
    // The null pointer stands where a function to free the user data could go: destroying the
    // OpenJPEG stream leaves the file open for its owner.
    library.opj_stream_set_user_data(opened.get(), stream, nullptr);
    library.opj_stream_set_user_data_length(opened.get(), OPJ_UINT64(stream->Size));
    library.opj_stream_set_read_function(opened.get(), readBytes);
    library.opj_stream_set_write_function(opened.get(), writeBytes);
    library.opj_stream_set_skip_function(opened.get(), skipBytes);
    // Writing needs this too, since the JP2 encoder goes back to fill in lengths it learns only at
    // the end.
    library.opj_stream_set_seek_function(opened.get(), seekTo);
    return opened;
}
