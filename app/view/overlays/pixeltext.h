#pragma once

#include <QString>

class Bitmap;

// The value and the colour of a pixel, in indented lines that each begin with a line break.
QString describePixel(const Bitmap& picture, int x, int y);
