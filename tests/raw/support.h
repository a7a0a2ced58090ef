// Camera raw files for the tests, and their sensor data as we and LibRaw read them.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "libtvk/core/module.h"
#include "libtvk/raw/raw.h"

// A file from the "raw" folder of the samples.
std::string rawSample(const std::string& name);
// Deterministic. withoutMarkers avoids 0xFF, which would end a JPEG stream.
std::string randomBytes(size_t count, bool withoutMarkers = false);

// A raw decoder with default options. The test either calls identify() or fills in the description itself.
struct RawBench {
    explicit RawBench(std::string content = {});

    bool identify();
    // Returns why sensor data are missing, or null on success.
    const char* decode();

    const std::string file;
    const MemoryStream stream;
    _ld_fileio context = {};
    const std::unique_ptr<RAW> raw;
};

// Describes the first difference from LibRaw's sensor data (minus the given black level); empty if none.
std::string differenceFromLibRaw(const RawBench& decoded, int blackLeftByLibRaw = 0, int columnsLeftOut = 0);
