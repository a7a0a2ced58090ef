// Camera raw files for the tests, and their sensor data as we and LibRaw read them.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "libtvk/core/module.h"
#include "libtvk/raw/raw.h"

// A file below raw/ of the samples.
std::string rawSample(const std::string& name);
// The same for the same count. Without 0xFF they do not end a JPEG stream.
std::string randomBytes(size_t count, bool withoutMarkers = false);

// A decoder object with the default options, for a file that is identified, or described by the test.
struct RawBench {
    explicit RawBench(std::string content = {});

    bool identify();
    // Answers why sensor data are missing, or null.
    const char* decode();

    const std::string file;
    const MemoryStream stream;
    _ld_fileio context = {};
    const std::unique_ptr<RAW> raw;
};

// Empty when the decoded sensor data are LibRaw's, less the given black level; else the first difference.
std::string differenceFromLibRaw(const RawBench& decoded, int blackLeftByLibRaw = 0, int columnsLeftOut = 0);
