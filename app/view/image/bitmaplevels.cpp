/*
 * Halves a large picture until a copy has at most two million pixels, and picks from these copies
 * the one to scale from for a wanted size.
 */
#include "app/view/image/bitmaplevels.h"

#include "app/core/bridge/bitmapdisplay.h"

namespace {

// Smaller pictures scale fast enough without reduced copies.
bool isLarge(const Bitmap& picture)
{
    const qint64 quickPixels = 2'000'000;
    return !picture.isNull() && qint64(picture.width()) * picture.height() > quickPixels;
}

}  // namespace

BitmapLevels BitmapLevels::reduce(const Bitmap& picture)
{
    BitmapLevels levels(picture);
    // Set even if no copy is made, so that needsReducing() doesn't ask again.
    levels.m_isReduced = true;
    // 6000 x 4000 gives 3000 x 2000 and 1500 x 1000, then stops. A null result from the scaling
    // also ends the loop.
    for (Bitmap level = picture; isLarge(level);) {
        const int width = (level.width() + 1) / 2, height = (level.height() + 1) / 2;
        level = BitmapDisplay::smoothScale(level, 0, 0, width, height, width, height);
        if (!level.isNull())
            levels.m_reduced.push_back(level);
    }
    return levels;
}

bool BitmapLevels::needsReducing() const
{
    return !m_isReduced && isLarge(m_picture);
}

const Bitmap& BitmapLevels::levelFor(const QSize& size) const
{
    // Searches from the smallest up: with the levels 3000 x 2000 and 1500 x 1000, a size of 1600 x
    // 900 gets the former.
    for (auto level = m_reduced.rbegin(); level != m_reduced.rend(); ++level) {
        if (level->width() >= size.width() && level->height() >= size.height())
            return *level;
    }
    return m_picture;
}
