/*
 * Builds SQLite databases in memory and loads them as pictures, either bare or wrapped in a
 * container of named chunks. The database is serialised to a string, which can go straight into a
 * chunk. One test expects the stored PNG back from both forms, the other that a view in place of
 * the table is refused.
 */
#include <sqlite3.h>

#include "tests/outside/loaded.h"

namespace {

// The statements may use ?1 for the blob.
std::string database(std::initializer_list<const char*> statements, const std::string& blob)
{
    sqlite3* opened = nullptr;
    sqlite3_open(":memory:", &opened);
    for (const char* const text : statements) {
        sqlite3_stmt* statement = nullptr;
        sqlite3_prepare_v2(opened, text, -1, &statement, nullptr);
        // Statements without ?1 make this call fail, which does no harm. The blob outlives the
        // statement, so SQLite need not copy it.
        sqlite3_bind_blob(statement, 1, blob.data(), int(blob.size()), SQLITE_STATIC);
        EXPECT_EQ(sqlite3_step(statement), SQLITE_DONE) << text;
        sqlite3_finalize(statement);
    }
    sqlite3_int64 size = 0;
    unsigned char* const data = sqlite3_serialize(opened, "main", &size, 0);
    const std::string file(data, data + size);
    // The serialised bytes belong to the caller and were copied into the string above.
    sqlite3_free(data);
    sqlite3_close(opened);
    return file;
}

std::string chunk(const char* name, const std::string& content)
{
    return name + be32(0) + be32(uint32_t(content.size())) + content;
}

TEST(ClipStudio, GivesTheStoredPictureAndKeepsItsSource)
{
    const Picture picture(tvkTypeRgb, {{1, 2, 3, 4, 5, 6}});
    const std::string lip = database({"PRAGMA page_size = 512", "CREATE TABLE CanvasPreview(ImageData)",
                                      "INSERT INTO CanvasPreview VALUES(?1)"},
                                     saved(picture, savingAs("png")));
    // 24 is where the first chunk starts: 8 + 12 + 4 bytes.
    const std::string clip =
        "CSFCHUNK" + std::string(12, 0) + be32(24) + chunk("CHNKHead", "head") + chunk("CHNKSQLi", lip);
    for (const auto& [file, format] : {std::pair(lip, "lip"), std::pair(clip, "clip")}) {
        SCOPED_TRACE(format);
        const Loaded found(MemoryFile(file), nullptr);
        EXPECT_EQ(difference(picture, found, 0), "");
        EXPECT_TRUE(found.keepsSource());
        damage(file, tvkFormatGetIndex(format), 60);
    }
}

TEST(ClipStudio, RunsNoQueryOfTheFile)
{
    // The recursion has no end, so a loader that ran the view would hang here instead of failing.
    const std::string endless =
        database({"CREATE VIEW CanvasPreview AS WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL "
                  "SELECT i FROM n) SELECT max(i) AS ImageData FROM n"},
                 "");
    EXPECT_NE(Loaded(MemoryFile(endless), "lip").result, tvkOk);
}

}  // namespace
