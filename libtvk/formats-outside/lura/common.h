// Helpers for the modules that use the LuraWave and LuraDocument codecs.
#pragma once

#include "libtvk/formats-outside/shared/host.h"
#include "plugins/interfaces/lura.h"

// `file` is a FILE*.
size_t luraRead(void* bytes, size_t offset, size_t length, void* file);
size_t luraWrite(const void* bytes, size_t offset, size_t length, void* file);
void* luraAllocate(size_t size);
int luraFree(void* memory);

void LuraGetFormat(_tvk_savetype* types);
// Calls InitializeWriteBlock for unpadded rows, `rowsPerBlock` at a time.
short luraStartWriting(_sv_fileio* context, _sv_info* info, const char* description, int bits,
                       int rowsPerBlock);

// A document that is being written, and its codec.
template <class Encoder>
struct LuraDocumentFile {
    explicit LuraDocumentFile(const char* library) : codec(library) {}

    short close()
    {
        const bool failed = hasFailed || ferror(output.get());
        return fclose(output.release()) || failed ? tvkWriteError : tvkOk;
    }

    const Plugin<Encoder> codec;
    std::unique_ptr<FILE, int (*)(FILE*)> output{nullptr, fclose};
    bool hasFailed = false;
};

// Creates a File (derived from LuraDocumentFile) and returns it in `handle`.
template <class File>
short luraCreate(const char* path, void** handle)
{
    auto file = std::make_unique<File>();
    if (!file->codec)
        return tvkNotRecognised;
    file->output.reset(fopen(path, "w+be"));  // the codec may read the earlier pages
    if (!file->output)
        return tvkCannotCreate;
    *handle = file.release();
    return tvkOk;
}

// A property and its value.
struct LuraSetting {
    int property;
    int64_t value;
};

// Receives the rows of a page from the codec, and drops data outside the picture.
class PageSink {
public:
    PageSink(_ld_fileio* context, const _ld_info& info) : m_rows(context, info) {}

    bool take(const unsigned char* row, size_t length);  // false when the load is stopped
    short result(bool codecFailed) const;

private:
    RowFeeder m_rows;
};
