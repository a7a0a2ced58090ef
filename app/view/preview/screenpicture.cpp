/*
 * Hands the picture to BitmapLevels::reduce and returns the resulting levels.
 */
#include "app/view/preview/screenpicture.h"

BitmapLevels forScreen(const Bitmap& picture)
{
    return BitmapLevels::reduce(picture);
}
