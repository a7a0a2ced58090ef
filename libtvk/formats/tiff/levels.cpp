#include "libtvk/formats/tiff/levels.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>

namespace {

// By sign, exponent and the first bits of the fraction.
size_t groupOf(double number)
{
    const float rounded = float(number) + 0.0f;  // -0 is 0
    uint32_t bits;
    memcpy(&bits, &rounded, sizeof bits);
    return (bits >> 31 ? ~bits : bits | 1u << 31) >> 16;
}

}  // namespace

void TiffMeasurements::add(double number)
{
    Group& group = m_groups[groupOf(number)];
    group.low = group.count ? std::min(group.low, number) : number;
    group.high = group.count ? std::max(group.high, number) : number;
    ++group.count;
    m_isPicture |= !m_kind.areNumbers && !m_kind.areUnlimited && m_kind.mayBePale &&
                   number > m_kind.contrast && number < m_kind.white;
}

// Places where nothing was measured often have one number far from all others. Few different numbers are no
// measurements, but kinds of things.
void TiffMeasurements::leaveOutStrangers(Groups* groups)
{
    const size_t fewKinds = 8;
    const auto isSingle = [](const Group& group) { return group.low == group.high; };
    while (groups->size() > 1 &&
           (groups->size() > fewKinds || !std::all_of(groups->begin(), groups->end(), isSingle))) {
        const Group &first = groups->front(), &second = (*groups)[1];
        const Group &last = groups->back(), &beforeLast = *(groups->end() - 2);
        if (isSingle(last) && last.low - beforeLast.high > beforeLast.high - first.low)
            groups->pop_back();
        else if (isSingle(first) && second.low - first.high > last.high - second.low)
            groups->erase(groups->begin());
        else
            return;
    }
}

TiffLevels TiffMeasurements::choose() const
{
    Groups groups;
    std::copy_if(m_groups.begin(), m_groups.end(), std::back_inserter(groups),
                 [](const Group& group) { return group.count > 0; });
    if (groups.empty() || m_isPicture)
        return {};
    const double lowest = groups.front().low, highest = groups.back().high, white = m_kind.white;
    // Some programs call any bytes signed: their white is -1.
    if (white == UINT8_MAX && lowest >= -1)
        return {};
    leaveOutStrangers(&groups);
    const double low = groups.front().low, high = groups.back().high;

    // Black counts for nothing here: it may be a frame, or the sea.
    const double nearlyBlack = white / 1e6;
    int64_t all = 0, below = 0, above = 0;
    for (const Group& group : groups) {
        all += std::max(-group.low, group.high) > nearlyBlack ? group.count : 0;
        below += group.high < -white / (m_kind.areColours ? 2 : 20) ? group.count : 0;
        above += group.low > white * 1.1 ? group.count : 0;
    }
    // All but a few samples are darker, such as the sun and its glare.
    double usual = high;
    int64_t brighter = 0;
    for (auto group = groups.rbegin(); group != groups.rend() && brighter <= all / 100; ++group) {
        usual = group->high;
        brighter += group->count;
    }
    const double longRange = 16, widestRange = 300;  // of levels that are shown together

    // A picture ranges from 0 to white. Its highlights are few, or too bright to be shown with the rest.
    // Strong colours may be negative.
    const int64_t highlights = m_kind.areColours ? all / 2 : high > longRange * white ? all / 3 : all / 20;
    const bool isInside = below <= all / (m_kind.areColours ? 8 : 100) && above <= highlights;
    const bool hasStranger = high <= white / 4 && highest >= white;
    const double brightest = hasStranger ? high : std::min(highest, white);
    const double darkest = m_kind.mayBePale ? 0 : std::max(lowest, 0.0);
    const bool isBright = m_kind.haveProfile || brightest - darkest > m_kind.contrast;
    const bool isHidden = above > 0 && longRange * usual < white && widestRange * usual < high;
    const bool isFlat = high - low <= (m_kind.areColours ? nearlyBlack : 0) && low >= 0 && high <= white;
    if (isFlat || (!m_kind.areNumbers && isInside && isBright && !isHidden)) {
        // What comes out dark or black may have been measured.
        const bool isClear = isFlat || m_kind.areColours || m_kind.haveProfile || !m_kind.areUnlimited;
        return {0, 0, !isClear && (below > 0 || high < white / 4)};
    }

    const double black = m_kind.areColours ? std::min(low, 0.0) : low;
    const double range = m_kind.areColours ? longRange : widestRange;
    const bool hidesRest = m_kind.areUnlimited && usual > black && range * (usual - black) < high - black;
    return {black, hidesRest ? usual : high, true};
}
