// A colour transform between two ICC profiles. It is built once and shared by all threads.
#pragma once

#include <array>
#include <memory>
#include <string_view>

#include "libtvk/core/colour/iccdata.h"
#include "libtvk/core/colour/matrixtransform.h"

struct Rendering {
    int intent = 1;  // ICC rendering intent: relative colorimetric
    bool blackPoint = true;
    bool invertedInks = false;  // 0 is full ink
};

// Some programs have written profiles in which white is dark, or no colour at all. Everybody ignores them.
bool isSenselessProfile(std::string_view profile);

class ColourTransform {
public:
    // From grey, RGB or CMYK to RGB, or from grey to grey. Null for others, and for damaged profiles.
    static std::shared_ptr<const ColourTransform> between(std::string_view from, std::string_view to,
                                                          const Rendering& rendering = {});

    // True if no level changes by more than the usual difference between two profiles of one colour space.
    bool changesNothing() const { return m_changesNothing; }

    // Use the function that matches the source profile's colour model.
    const std::array<unsigned char, 3>& convertGrey(int level) const { return m_greys[level]; }
    void convertRgb(unsigned char* row, int pixels, const RgbLayout& layout) const;
    void convertCmyk(const unsigned char* cmyk, unsigned char* rgb, int pixels) const;

private:
    bool build(std::string_view from, std::string_view to, const Rendering& rendering);
    bool buildForGrey(void* from, void* to, const Rendering& rendering);
    bool buildForRgb(void* from, void* to, const Rendering& rendering);

    std::shared_ptr<void> m_engine;
    std::unique_ptr<MatrixTransform> m_matrix;  // if set, used instead of Little CMS
    std::array<unsigned char, 3> m_greys[256] = {};
    bool m_changesNothing = false;
};
