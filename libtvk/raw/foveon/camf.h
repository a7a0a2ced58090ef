// The store of named texts and matrices in which an X3F file holds the camera's calibration.
#pragma once

#include <string_view>
#include <vector>

#include "libtvk/raw/raw.h"

class Camf {
public:
    struct Matrix {
        size_t size[3] = {1, 1, 1};      // the innermost first
        std::vector<uint32_t> elements;  // integers, or the bits of floats; none when it is missing
    };

    // From the open input. Empty when it is of an unknown kind.
    static Camf foveon_load_camf(RAW& raw);

    std::optional<std::string_view> foveon_camf_param(std::string_view block, std::string_view name) const;
    Matrix foveon_camf_matrix(std::string_view name) const;
    // Copies the matrix's first elements into an array or struct of 32-bit numbers. Returns false, changing
    // nothing, if there are too few.
    template <class Numbers>
    bool foveon_fixed(Numbers& numbers, std::optional<std::string_view> name) const
    {
        const Matrix matrix = name ? foveon_camf_matrix(*name) : Matrix();
        if (4 * matrix.elements.size() < sizeof numbers)
            return false;
        memcpy(&numbers, matrix.elements.data(), sizeof numbers);
        return true;
    }

private:
    std::vector<size_t> blocksNamed(char kind, std::string_view name) const;
    // Reads outside the store give 0 or an empty string.
    uint32_t wordAt(size_t place) const;
    std::string_view textAt(size_t place) const;

    std::string m_bytes;
};
