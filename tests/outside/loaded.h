/*
 * Gives the tests short ways to load and save. A load fills a picture that also holds its result
 * code and file information, so one object can be compared, asked for its flags and freed. Failed
 * loads do not end the test: the caller has to look at the result. Saving goes through a memory
 * file and gives back its bytes.
 */
#pragma once

#include <gtest/gtest.h>

#include <functional>

#include "libtvk/api/formats.h"
#include "libtvk/api/load.h"
#include "libtvk/api/save.h"
#include "tests/support/bytes.h"
#include "tests/support/damage.h"
#include "tests/support/picture.h"

const Colour red = {255, 0, 0, 255}, white = {255, 255, 255, 255};

// Loads a file, and keeps the picture, the result code and the file information.
struct Loaded : Picture {
    typedef std::function<void(TVK_LOAD_PARAMS&)> Options;

    // A null format means detection by name and content.
    Loaded(const std::string& path, const char* format, const Options& options = {})
    {
        // The options run last, so they can override the defaults, the format and the flags set
        // here.
        TVK_LOAD_PARAMS params;
        tvkDefaultLoadParams(&params);
        params.Format = int16_t(format ? tvkFormatGetIndex(format) : -1);
        params.Flags = tvkLoadMetadata;
        if (options)
            options(params);
        result = tvkLoad(path.c_str(), this, &params, &info);
    }
    Loaded(const MemoryFile& file, const char* format, const Options& options = {})
        : Loaded(file.path(), format, options)
    {
    }
    ~Loaded() { tvkFileInformationFree(&info); }

    bool keepsSource() const { return info.PictureFlags & tvkPictureHoldsMore; }

    short result;
    TVK_FILEINFO info;
};

inline Loaded::Options page(int number)
{
    return [number](TVK_LOAD_PARAMS& params) { params.ImageWanted = number; };
}

inline TVK_SAVE_PARAMS savingAs(const char* format)
{
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex(format));
    return params;
}

inline std::string saved(const TVK_BITMAP& picture, const TVK_SAVE_PARAMS& params)
{
    const MemoryFile file;
    // A failed save is reported here, but the test goes on with whatever bytes the file then
    // holds.
    EXPECT_EQ(tvkSave(file.path().c_str(), &picture, &params), tvkOk);
    return file.read();
}

// A progress callback: anything but 0 asks for a stop, so the work ends at the first call.
inline int stopAtOnce(int, int, void*)
{
    return 1;
}
