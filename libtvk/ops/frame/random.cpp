#include "libtvk/ops/frame/random.h"

Random::Random(const TVK_BITMAP& picture) : m_state(uint64_t(picture.Width) << 32 | uint64_t(picture.Height))
{
    // Whole bytes only: the bits behind the last pixel are undefined.
    const int count = picture.Type == tvkTypeBit ? picture.Width / 8 : picture.Width * picture.BytePerPixel;
    const uint8_t* const row = tvkRow(&picture, picture.Height / 2);
    for (int i = 0; i < count; ++i)
        m_state = bits() + row[i];
}
