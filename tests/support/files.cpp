/*
 * Reads and writes whole files byte for byte, turning I/O errors into test failures, and ties a
 * scratch folder to the lifetime of an object.
 */
#include "tests/support/files.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>

std::string readFile(const std::string& path)
{
    const std::ifstream file(path, std::ios::binary);
    EXPECT_TRUE(file.is_open()) << "cannot read " << path;
    std::ostringstream content;
    content << file.rdbuf();
    return content.str();
}

void writeFile(const std::string& path, const std::string& content)
{
    std::ofstream file(path, std::ios::binary);
    // Without the flush, a failed write could stay unnoticed in the buffer until after the check.
    file << content << std::flush;
    EXPECT_TRUE(file.good()) << "cannot write " << path;
}

TemporaryFolder::TemporaryFolder() : m_path(testing::TempDir() + "ravinex-test-XXXXXX")
{
    // mkdtemp writes the final name over the X's within m_path.
    if (!mkdtemp(m_path.data()))
        abort();
}

TemporaryFolder::~TemporaryFolder()
{
    std::filesystem::remove_all(m_path);
}
