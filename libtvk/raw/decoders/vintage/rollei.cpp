// Rollei's d530flex. Five words hold a 10-bit cell each, and in their spare bits three more, which belong to
// the last three eighths of the sensor.
#include "libtvk/raw/raw.h"

void RAW::rollei_load_raw()
{
    maximum = 0x3FF;
    const int64_t cells = int64_t(raw_width) * raw_height, groups = cells / 8;
    uint16_t *front = raw_image, *back = raw_image + cells * 5 / 8;
    for (int64_t group = 0; group < groups; ++group) {
        uint8_t bytes[10];
        read_bytes(bytes, sizeof bytes);
        uint32_t spare = 0;
        for (int i = 0; i < 10; i += 2) {
            *front++ = (bytes[i] << 8 | bytes[i + 1]) & 0x3FF;
            spare = spare << 6 | bytes[i] >> 2;
        }
        for (const int shift : {20, 10, 0})
            *back++ = spare >> shift & 0x3FF;
        if (group % 1024 == 0)
            poll();
    }
}
