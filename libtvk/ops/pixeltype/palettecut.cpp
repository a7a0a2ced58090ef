#include "libtvk/ops/pixeltype/palettecut.h"

#include <algorithm>

namespace {

// Perceptual weight of one cell step in red, green and blue.
const int weights[3] = {16, 12, 8};
const uint32_t mostPixels = 65535;  // cap per cell, or a plain background would dominate

struct Box {
    int low[3], high[3];  // inclusive
    int volume, colours;

    int length(int axis) const { return (high[axis] - low[axis]) * weights[axis]; }
};

template <class Visit>
void eachCell(const Box& box, const std::vector<uint32_t>& pixels, const Visit& visit)
{
    int at[3];
    for (at[0] = box.low[0]; at[0] <= box.high[0]; ++at[0])
        for (at[1] = box.low[1]; at[1] <= box.high[1]; ++at[1])
            for (at[2] = box.low[2]; at[2] <= box.high[2]; ++at[2])
                if (const uint32_t count = pixels[size_t(at[0] << 11 | at[1] << 5 | at[2])])
                    visit(at, std::min(count, mostPixels));
}

// Shrinks the box to the cells that hold pixels.
void fit(Box* box, const std::vector<uint32_t>& pixels)
{
    Box tight = {{63, 63, 63}, {0, 0, 0}, 0, 0};
    eachCell(*box, pixels, [&](const int at[3], uint32_t) {
        for (int axis = 0; axis < 3; ++axis) {
            tight.low[axis] = std::min(tight.low[axis], at[axis]);
            tight.high[axis] = std::max(tight.high[axis], at[axis]);
        }
        ++tight.colours;
    });
    for (int axis = 0; axis < 3; ++axis)
        tight.volume += tight.length(axis) * tight.length(axis);
    *box = tight;
}

// The box to split next, or null when no box holds more than one cell. For the first half of the palette it
// is the box with the most colours, then the one with the largest extent.
Box* findLargest(std::vector<Box>& boxes, int wanted)
{
    const auto size = int(boxes.size()) * 2 <= wanted ? &Box::colours : &Box::volume;
    Box* largest = nullptr;
    for (Box& box : boxes)
        if (box.volume > 0 && (!largest || box.*size > largest->*size))
            largest = &box;
    return largest;
}

Box split(Box* box)
{
    const int red = box->length(0), green = box->length(1), blue = box->length(2);
    const int axis = blue > red && blue > green ? 2 : green >= red ? 1 : 0;
    const int middle = (box->low[axis] + box->high[axis]) / 2;
    Box upper = *box;
    upper.low[axis] = middle + 1;
    box->high[axis] = middle;
    return upper;
}

Colour meanColour(const Box& box, const std::vector<uint32_t>& pixels)
{
    int64_t total = 0, red = 0, green = 0, blue = 0;
    eachCell(box, pixels, [&](const int at[3], uint32_t count) {
        total += count;
        red += int64_t(count) * (8 * at[0] + 4);
        green += int64_t(count) * (4 * at[1] + 2);
        blue += int64_t(count) * (8 * at[2] + 4);
    });
    const auto mean = [&](int64_t sum) { return uint8_t((sum + total / 2) / total); };
    return {mean(red), mean(green), mean(blue), 255};
}

}  // namespace

void select_colors(PaletteQuantiser* quantiser)
{
    const std::vector<uint32_t>& pixels = quantiser->pixels;
    std::vector<Box> boxes = {{{0, 0, 0}, {31, 63, 31}, 0, 0}};
    boxes.reserve(size_t(quantiser->wanted));
    fit(&boxes[0], pixels);
    while (int(boxes.size()) < quantiser->wanted) {
        Box* const largest = findLargest(boxes, quantiser->wanted);
        if (!largest)
            break;
        Box upper = split(largest);
        fit(largest, pixels);
        fit(&upper, pixels);
        boxes.push_back(upper);
    }
    quantiser->made = int(boxes.size());
    std::transform(boxes.begin(), boxes.end(), quantiser->colours,
                   [&](const Box& box) { return meanColour(box, pixels); });
}
