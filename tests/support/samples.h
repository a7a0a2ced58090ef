// Real files from other programs. They belong to others and are not in the repository.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

// A file or folder below the one that RAVINEX_SAMPLES names.
inline std::string samplePath(const std::string& name)
{
    const char* const folder = getenv("RAVINEX_SAMPLES");
    return std::string(folder ? folder : "") + "/" + name;
}

#define SKIP_WITHOUT_SAMPLES()      \
    if (!getenv("RAVINEX_SAMPLES")) \
    GTEST_SKIP() << "RAVINEX_SAMPLES names no folder of sample files"
