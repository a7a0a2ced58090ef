/*
 * Splits a position number into column and row, and from these works out where an object starts
 * along each side.
 */
#include "app/convert/actions/image/position.h"

namespace {

int known(int position)
{
    return position >= 0 && position <= 8 ? position : 0;
}

int start(int cell, int room, int length)
{
    // An object larger than the picture gets a negative start: a length of 140 in a room of 100 is
    // centred at 50 - 70 = -20.
    return cell == 0 ? 0 : cell == 1 ? room / 2 - length / 2 : room - length;
}

}  // namespace

QPoint positionCell(int position)
{
    // 5 gives column 2 and row 1.
    return {known(position) % 3, known(position) / 3};
}

QPoint positionIn(const QSize& picture, const QSize& thing, int position)
{
    const QPoint cell = positionCell(position);
    return {start(cell.x(), picture.width(), thing.width()),
            start(cell.y(), picture.height(), thing.height())};
}

const char* positionName(int position)
{
    static const char* const names[] = {"top-left",    "top-center",    "top-right",
                                        "center-left", "center",        "center-right",
                                        "bottom-left", "bottom-center", "bottom-right"};
    return names[known(position)];
}
