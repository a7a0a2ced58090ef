// What the hosts of the LuraWave and LuraDocument codecs share.
#pragma once

#include "libtvk/formats-outside/shared/host.h"
#include "plugins/lura.h"

// The file is a FILE.
size_t luraRead(void* bytes, size_t offset, size_t length, void* file);
size_t luraWrite(const void* bytes, size_t offset, size_t length, void* file);
void* luraAllocate(size_t size);
int luraFree(void* memory);

void LuraGetFormat(_tvk_savetype* types);
// Starts the rows, so many at a time.
short luraStartWriting(_sv_fileio* context, _sv_info* info, const char* description, int bits,
                       int rowsPerBlock);

// A property and its value.
struct LuraSetting {
    int property;
    int64_t value;
};

// Takes the rows of a document's page as the codec hands them over, and drops what lies outside.
class PageSink {
public:
    PageSink(_ld_fileio* context, const _ld_info& info) : m_rows(context, info) {}

    bool take(const unsigned char* row, size_t length);  // false when the load is stopped
    short result(bool codecFailed) const;

private:
    RowFeeder m_rows;
};
