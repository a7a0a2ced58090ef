// Formats that are read through plug-ins and other programs.
#include <gtest/gtest.h>

#include "libtvk/api/library.h"
#include "libtvk/core/bitmap/memory.h"

// Outside codecs ask for as much as a damaged header claims.
extern "C" const char* __asan_default_options()
{
    return "allocator_may_return_null=1";
}

int main(int count, char** arguments)
{
    tvkMemoryLimit = 128 << 20;  // sizes that only a damaged header claims are refused quickly
    tvkInitLibraryEx(true);
    testing::InitGoogleTest(&count, arguments);
    const int result = RUN_ALL_TESTS();
    tvkExitLibrary();
    return result;
}
