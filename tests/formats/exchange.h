// Helpers for checking the library's output with external programs.
#pragma once

#include <gtest/gtest.h>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "libtvk/core/process/program.h"
#include "tests/support/picture.h"

inline bool never()
{
    return false;
}

// Runs the program on files in the folder, and expects it to succeed.
inline void run(const char* program, const std::vector<std::string>& arguments, const ExchangeFolder& folder)
{
    EXPECT_EQ(Program(program).run(arguments, folder, never), tvkOk) << program;
}

inline void load(const std::string& path, const char* format, Picture* picture)
{
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Format = int16_t(tvkFormatGetIndex(format));
    EXPECT_EQ(tvkLoad(path.c_str(), picture, &params, nullptr), tvkOk) << path;
}

// Expects the file to load, and returns whether the given tvkPictureFlags bit is set.
inline bool loadsWith(uint32_t flag, const std::string& path, const char* format)
{
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Format = int16_t(tvkFormatGetIndex(format));
    Picture picture;
    TVK_FILEINFO info;
    EXPECT_EQ(tvkLoad(path.c_str(), &picture, &params, &info), tvkOk) << path;
    const bool is = info.PictureFlags & flag;
    tvkFileInformationFree(&info);
    return is;
}
