// Whether the desktop's colours are dark, for what is painted in colours of our own.
#pragma once

#include <QPalette>

inline bool isDark(const QPalette& palette)
{
    return palette.color(QPalette::WindowText).lightness() > 127;
}
