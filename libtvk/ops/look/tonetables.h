// Look-up tables for red, green and blue that combine several tone changes, to be applied in one pass. They
// start as the identity; each change is applied after the previous ones.
#pragma once

#include <initializer_list>

#include "libtvk/api/tone.h"
#include "libtvk/ops/frame/recolour.h"

class ToneTables {
public:
    enum Channels { Red = 1, Green = 2, Blue = 4, All = Red | Green | Blue };
    struct Range {
        int low = 0, high = 255;
    };

    ToneTables();

    ToneTables& levels(Channels channels, Range input, double gamma = 1, Range output = {0, 255});
    ToneTables& curve(Channels channels, std::initializer_list<int> points);  // input, output, input ...
    ToneTables& adjust(int brightness, int contrast, double gamma = 1);
    ToneTables& balance(const TVK_BALANCE& balance);
    ToneTables& exposure(int amount);
    ToneTables& multiply(const Rgb& colour);  // as a layer of that colour does

    Rgb operator()(const Rgb& old) const
    {
        return {m_levels[old.red], m_levels[256 + old.green], m_levels[512 + old.blue]};
    }
    const unsigned char* data() const { return m_levels; }

private:
    template <class Change>
    ToneTables& each(Channels channels, const Change& change);

    unsigned char m_levels[768];
};

// Curve 1 to 9 of tvkEffect2.
ToneTables tvkNumberedCurve(int number);
