// A .lip file is an SQLite database. A .clip file is a sequence of chunks, one of which is such a database.
#include "plugins/clip.h"

#include <sqlite3.h>

#include <cstring>
#include <memory>

#include "plugins/wholefile.h"

namespace {

uint64_t be64At(const uint8_t* bytes)
{
    uint64_t value = 0;
    for (int i = 0; i < 8; ++i)
        value = value << 8 | bytes[i];
    return value;
}

// The database is untrusted input: its schema is not trusted, and the query has a step limit.
bool writePreview(uint8_t* bytes, size_t size, const char* png)
{
    const size_t headerSize = 100, versionsPlace = 18;
    const int mostSteps = 1000000;
    if (size < headerSize)
        return false;
    // An in-memory database cannot use a write-ahead log.
    bytes[versionsPlace] = bytes[versionsPlace + 1] = 1;

    sqlite3* opened = nullptr;
    const int failure = sqlite3_open_v2(":memory:", &opened, SQLITE_OPEN_READWRITE, nullptr);
    const std::unique_ptr<sqlite3, int (*)(sqlite3*)> database(opened, sqlite3_close);
    if (failure || sqlite3_deserialize(opened, "main", bytes, sqlite3_int64(size), sqlite3_int64(size),
                                       SQLITE_DESERIALIZE_READONLY))
        return false;
    sqlite3_db_config(opened, SQLITE_DBCONFIG_DEFENSIVE, 1, nullptr);
    sqlite3_db_config(opened, SQLITE_DBCONFIG_TRUSTED_SCHEMA, 0, nullptr);
    sqlite3_db_config(opened, SQLITE_DBCONFIG_ENABLE_VIEW, 0, nullptr);
    sqlite3_progress_handler(
        opened, mostSteps, [](void*) { return 1; }, nullptr);

    sqlite3_stmt* query = nullptr;
    sqlite3_prepare_v2(opened, "SELECT ImageData FROM CanvasPreview", -1, &query, nullptr);
    const void* const picture =
        query && sqlite3_step(query) == SQLITE_ROW ? sqlite3_column_blob(query, 0) : nullptr;
    const bool written = picture && writeWholeFile(png, picture, size_t(sqlite3_column_bytes(query, 0)));
    sqlite3_finalize(query);
    return written;
}

}  // namespace

int sqlite_from_clip(const char* source, const char* png)
{
    const size_t fileHead = 24, chunkHead = 16;
    std::vector<uint8_t> file = readWholeFile(source);
    if (file.size() < fileHead)
        return 0;
    for (uint64_t at = be64At(&file[16]); at < file.size() - chunkHead;) {
        const uint64_t size = be64At(&file[at + 8]);
        if (size > file.size() - chunkHead - at)
            break;
        if (!memcmp(&file[at], "CHNKSQLi", 8))
            return writePreview(&file[at + chunkHead], size, png);
        at += chunkHead + size;
    }
    return 0;
}

int sqlite_from_lip(const char* source, const char* png)
{
    std::vector<uint8_t> file = readWholeFile(source);
    return writePreview(file.data(), file.size(), png);
}
