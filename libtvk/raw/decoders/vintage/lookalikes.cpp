// Some early cameras write files without a header, and of the same size. Bits that they leave unused tell
// them apart.
#include <vector>

#include "libtvk/raw/raw.h"

namespace {

// The last `count` bytes, or the whole file if it is shorter.
std::vector<uint8_t> lastBytes(RAW& raw, size_t count)
{
    raw.seek(int64_t(raw.input->size() - std::min(count, raw.input->size())));
    return std::vector<uint8_t>(raw.input->data(), raw.input->data() + raw.input->left());
}

}  // namespace

bool RAW::canon_s2is()
{
    // One byte in each of 100 rows is sampled, at 3284, 6624, 9964 and so on. A single value above
    // 15 settles the answer, so false means that the upper four bits were clear in the whole
    // sample.
    for (int row = 0; row < 100; ++row) {
        seek(3284 + 3340 * row);
        if (input->u8() > 15)
            return true;
    }
    return false;
}

bool RAW::nikon_e995()
{
    const std::vector<uint8_t> tail = lastBytes(*this, 2000);
    // Each value must occur at least 200 times, so a file of fewer than 800 bytes fails.
    for (const int value : {0x00, 0x55, 0xAA, 0xFF})
        if (std::count(tail.begin(), tail.end(), value) < 200)
            return false;
    return true;
}

bool RAW::nikon_e2100()
{
    seek(0);
    for (int group = 0; group < 1024; ++group) {
        uint8_t b[12];
        input->copy(b, sizeof b);
        // The shift binds before the &, so bits 4 and 5 of four bytes are laid over bits 0 and 1
        // of four others. One clear bit among these sixteen gives a result other than 3.
        if (((b[2] & b[4] & b[7] & b[9]) >> 4 & b[1] & b[6] & b[8] & b[11] & 3) != 3)
            return false;
    }
    return true;
}

void RAW::nikon_3700()
{
    static const struct {
        int bits;
        const char *make, *model;
    } cameras[] = {{0x00, "Pentax", "Optio 33WR"},
                   {0x03, "Nikon", "E3200"},
                   {0x32, "Nikon", "E3700"},
                   {0x33, "Olympus", "C740UZ"}};
    uint8_t bytes[24];
    seek(3072);
    input->copy(bytes, sizeof bytes);
    for (const auto& camera : cameras) {
        // If byte 8 ends in binary 11 and byte 20 in 10, the key is 0x32, the E3700. A key outside
        // the table leaves make and model as they were.
        if (camera.bits == ((bytes[8] & 3) << 4 | (bytes[20] & 3))) {
            make = camera.make;
            model = camera.model;
        }
    }
}

bool RAW::minolta_z2()
{
    const std::vector<uint8_t> tail = lastBytes(*this, 424);
    return std::count_if(tail.begin(), tail.end(), [](uint8_t byte) { return byte != 0; }) > 20;
}
