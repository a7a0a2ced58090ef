#pragma once

#include <type_traits>

// Calls work(std::integral_constant<int, bytes>()), so that copying a pixel compiles to one or two
// instructions.
template <class Work>
void tvkWithPixelSize(int bytes, const Work& work)
{
    switch (bytes) {
        case 1:
            return work(std::integral_constant<int, 1>());
        case 2:
            return work(std::integral_constant<int, 2>());
        case 3:
            return work(std::integral_constant<int, 3>());
        case 4:
            return work(std::integral_constant<int, 4>());
        case 6:
            return work(std::integral_constant<int, 6>());
        case 8:
            return work(std::integral_constant<int, 8>());
    }
}
