/*
 * Turns a preset into a ratio or a paper size and applies it to selections. A selection is handled
 * as a drag from a fixed corner to a moving one. checkSelection() derives one side from the other,
 * shrinks the result to the room between the fixed corner and the picture edge, and moves only the
 * moving corner. fit() turns a given rectangle into such a drag, so both ways obey the same rules.
 */
#include "app/view/image/selectionconstraint.h"

#include <algorithm>
#include <climits>

namespace {

// Indexed by preset number minus FirstRatioPreset, so preset 5 is 4:3. The 15 entries exactly fill
// the numbers from 2 to 16, just as the papers fill 17 to 31; the order must match the stored
// values.
const QSize ratios[] = {{1, 1},   {2, 1},  {3, 2},   {4, 3},     {5, 3},     {5, 4},     {7, 5},    {9, 7},
                        {12, 10}, {16, 9}, {16, 10}, {297, 210}, {129, 100}, {185, 100}, {235, 100}};
const QSize papers[] = {{80, 60},   {90, 60},   {130, 90},  {130, 100}, {150, 100},
                        {150, 110}, {170, 130}, {180, 130}, {200, 150}, {300, 200},
                        {450, 300}, {600, 400}, {750, 500}, {800, 600}, {279, 216}};

int length(double pixels)
{
    // Half of the int range leaves room for adding a corner to the length.
    return int(std::clamp(pixels, 1.0, INT_MAX / 2.0));
}

// Shrinks the size to fit, keeping its aspect ratio.
QSize limited(QSize size, const QSize& room)
{
    // The height is checked after the width was cut, as it may still be too large: 400x300 in
    // 200x100 becomes 200x150 and then 133x100.
    if (size.width() > room.width())
        size = {room.width(), length(double(size.height()) * room.width() / size.width())};
    if (size.height() > room.height())
        size = {length(double(size.width()) * room.height() / size.height()), room.height()};
    return size;
}

QSize printedPixels(const QSize& millimetres, QSize dpi)
{
    const int leastDpi = 6;
    const double millimetresPerInch = 304.79 / 12;
    if (dpi.width() < leastDpi || dpi.height() < leastDpi)
        dpi = {72, 72};
    // Adding 1 before the fraction is cut off rounds up: 80 mm at 72 dpi is about 226.8 pixels and
    // gives 227.
    return {length(millimetres.width() / millimetresPerInch * dpi.width() + 1),
            length(millimetres.height() / millimetresPerInch * dpi.height() + 1)};
}

}  // namespace

QRect SelectionDrag::rect() const
{
    const auto [left, right] = std::minmax({fixed.x(), moving.x()});
    const auto [top, bottom] = std::minmax({fixed.y(), moving.y()});
    return {QPoint(left, top), QPoint(right, bottom)};
}

void SelectionConstraint::setPreset(Preset preset)
{
    // Cleared first so that no size from an earlier preset remains.
    size = {0, 0};
    if (preset == PresetFree) {
        kind = Free;
    } else if (preset == PresetPicture) {
        kind = PictureRatio;
    } else if (preset == PresetModel) {
        kind = ModelRatio;
    } else if (preset >= FirstRatioPreset && preset < FirstPaperPreset) {
        kind = Ratio;
        size = ratios[preset - FirstRatioPreset];
    } else if (preset >= FirstPaperPreset && preset < PresetModel) {
        kind = Millimetres;
        size = papers[preset - FirstPaperPreset];
    }
}

QSize SelectionConstraint::ratio(const QSize& picture) const
{
    if (kind == PictureRatio)
        return picture;
    if (kind == ModelRatio && !ratioRect.isEmpty())
        return ratioRect.width() < ratioRect.height() ? ratioRect.transposed() : ratioRect;
    return kind == Ratio || kind == Millimetres ? size : QSize(0, 0);
}

void SelectionConstraint::checkSelection(SelectionDrag& drag, const QSize& picture, bool widthLeads) const
{
    const QSize shape = orientation == Portrait ? ratio(picture).transposed() : ratio(picture);
    QSize wanted = drag.rect().size();
    // Adding 0.5 rounds to the nearest pixel: a width of 100 at 3:2 gives a height of 67.
    if (!shape.isEmpty() && widthLeads)
        wanted.setHeight(length(double(wanted.width()) * shape.height() / shape.width() + 0.5));
    else if (!shape.isEmpty())
        wanted.setWidth(length(double(wanted.height()) * shape.width() / shape.height() + 0.5));

    const QPoint& from = drag.fixed;
    const bool goesRight = drag.moving.x() >= from.x(), goesDown = drag.moving.y() >= from.y();
    // Counts the pixels available including the fixed one. In a picture 100 wide with the fixed
    // corner at 90, there are 10 to the right and 91 to the left.
    const QSize room(goesRight ? picture.width() - from.x() : from.x() + 1,
                     goesDown ? picture.height() - from.y() : from.y() + 1);
    // Both corners belong to the selection, so the distance between them is one less than its
    // length.
    const QSize reach = limited(wanted, room.expandedTo({1, 1})) - QSize(1, 1);
    drag.moving = from + QPoint(goesRight ? reach.width() : -reach.width(),
                                goesDown ? reach.height() : -reach.height());
}

QRect SelectionConstraint::fit(const QRect& rect, const QSize& picture, const QSize& dpi) const
{
    // Shrinking first ensures that the upper limits for the corner below are not negative.
    QSize wanted = limited(rect.size(), picture);
    const QPoint corner(std::clamp(rect.x(), 0, picture.width() - wanted.width()),
                        std::clamp(rect.y(), 0, picture.height() - wanted.height()));
    if (kind == Millimetres)
        wanted = printedPixels(orientation == Portrait ? size.transposed() : size, dpi);
    // The drag runs from top left to bottom right, so the corner stays put and a print size that
    // is too large is shrunk towards it.
    SelectionDrag drag = {corner, QRect(corner, wanted).bottomRight()};
    checkSelection(drag, picture, orientation != Portrait);
    return drag.rect();
}
