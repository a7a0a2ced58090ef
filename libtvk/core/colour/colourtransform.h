// The way from the colours of one profile to those of another. It is built once and serves all threads.
#pragma once

#include <array>
#include <memory>
#include <string_view>

#include "libtvk/core/colour/iccdata.h"
#include "libtvk/core/colour/matrixtransform.h"

struct Rendering {
    int intent = 1;  // as ICC numbers them: relative colorimetric
    bool blackPoint = true;
    bool invertedInks = false;  // 0 is full ink
};

class ColourTransform {
public:
    // From grey, RGB or CMYK to RGB, or from grey to grey. Null for others, and for damaged profiles.
    static std::shared_ptr<const ColourTransform> between(std::string_view from, std::string_view to,
                                                          const Rendering& rendering = {});

    // No level moves by more than two profiles of the same colour space differ.
    bool changesNothing() const { return m_changesNothing; }

    // Each for its kind of input.
    const std::array<unsigned char, 3>& convertGrey(int level) const { return m_greys[level]; }
    void convertRgb(unsigned char* row, int pixels, const RgbLayout& layout) const;
    void convertCmyk(const unsigned char* cmyk, unsigned char* rgb, int pixels) const;

private:
    bool build(std::string_view from, std::string_view to, const Rendering& rendering);
    bool buildForGrey(void* from, void* to, const Rendering& rendering);
    bool buildForRgb(void* from, void* to, const Rendering& rendering);

    std::shared_ptr<void> m_engine;
    std::unique_ptr<MatrixTransform> m_matrix;  // in the engine's place
    std::array<unsigned char, 3> m_greys[256] = {};
    bool m_changesNothing = false;
};
