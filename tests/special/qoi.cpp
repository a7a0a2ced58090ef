#include "tests/special/cases.h"

namespace {

// Each kind of chunk: red, a small step to black, a run, a step of all channels, alpha, and red from the
// table.
std::vector<MadeFile> madeFiles()
{
    const std::string chunks = bytes({0xFE, 255, 0, 0, 0x7A, 0xC1, 0xA5, 0x97, 0xFF, 1, 2, 3, 4, 50, 0xC0});
    const std::string file = "qoif" + be32(4) + be32(2) + bytes({4, 0}) + chunks + zeros(7) + bytes({1});
    return {{"qoi",
             "a.qoi",
             file,
             4,
             2,
             {{0, 0, 0xFF0000}, {3, 0, 0}, {0, 1, 0x060504}, {1, 1, 0x010203, 4}, {3, 1, 0xFF0000}}}};
}

const SpecialCases cases("Qoi", nullptr, madeFiles);

}  // namespace
