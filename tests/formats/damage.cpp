// Every file of the tables, cut short and with changed bytes: reading it ends, with a documented answer, and
// leaves nothing behind. The sanitizers watch.
#include <gtest/gtest.h>

#include <cstring>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "libtvk/core/bitmap/memory.h"
#include "tests/formats/cases.h"
#include "tests/support/damage.h"
#include "tests/support/parts.h"

// Outside codecs ask for as much as a damaged header claims, and go on when they get nothing.
extern "C" const char* __asan_default_options()
{
    return "allocator_may_return_null=1";
}

namespace {

// For each file and kind of damage.
const size_t mostTrials = 400, mostDrawings = 4;

TEST_IN_PARTS(Formats, SurviveDamage)
{
    tvkMemoryLimit = 16 << 20;  // sizes that only a damaged header claims are refused quickly
    for (const WriterCase& row : shareOf(writerCases())) {
        SCOPED_TRACE(std::string(row.format) + ", type " + std::to_string(row.type));
        damage(saved(row), tvkFormatGetIndex(row.format), row.isDrawn ? mostDrawings : mostTrials);
    }
    for (const ReaderCase& row : shareOf(readerCases())) {
        SCOPED_TRACE(std::string(row.format) + ": " + row.what);
        damage(row.file, tvkFormatGetIndex(row.format), row.isDrawn ? mostDrawings : mostTrials);
    }
}

TEST(Formats, AdmitThatAPartIsMissing)
{
    for (const WriterCase& row : writerCases()) {
        if (row.isDrawn || !strcmp(row.format, "jpeg"))  // what is missing is left white, or made up
            continue;
        SCOPED_TRACE(std::string(row.format) + ", type " + std::to_string(row.type));
        const std::string whole = saved(row);
        const MemoryFile file(whole.substr(0, whole.size() / 2));
        TVK_LOAD_PARAMS params;
        tvkDefaultLoadParams(&params);
        params.Format = int16_t(tvkFormatGetIndex(row.format));
        Picture picture;
        EXPECT_NE(tvkLoad(file.path().c_str(), &picture, &params, nullptr), tvkOk);
    }
}

}  // namespace
