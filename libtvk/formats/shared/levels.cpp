#include "libtvk/formats/shared/levels.h"

#include <algorithm>
#include <cstring>
#include <iterator>

namespace {

typedef SampleMeasurements::Groups Groups;

const double longRange = 16, widestRange = 300;  // of samples that are shown together

// By sign, exponent and the first bits of the fraction.
size_t groupOf(double number)
{
    const float rounded = float(number) + 0.0f;  // -0 is 0
    uint32_t bits;
    memcpy(&bits, &rounded, sizeof bits);
    return (bits >> 31 ? ~bits : bits | 1u << 31) >> 16;
}

// Places where nothing was measured often have one number far from all others. Few different numbers are no
// measurements, but kinds of things.
void leaveOutStrangers(Groups* groups)
{
    const size_t fewKinds = 8;
    const auto isSingle = [](const auto& group) { return group.low == group.high; };
    while (groups->size() > 1 &&
           (groups->size() > fewKinds || !std::all_of(groups->begin(), groups->end(), isSingle))) {
        const auto &first = groups->front(), &second = (*groups)[1];
        const auto &last = groups->back(), &beforeLast = *(groups->end() - 2);
        if (isSingle(last) && last.low - beforeLast.high > beforeLast.high - first.low)
            groups->pop_back();
        else if (isSingle(first) && second.low - first.high > last.high - second.low)
            groups->erase(groups->begin());
        else
            return;
    }
}

struct Spread {
    double lowest, highest;
    double low, high;           // without strangers
    double usual;               // all but a few samples are darker, such as the sun and its glare
    int64_t all, below, above;  // how many lie outside the range of a picture

    Spread(Groups groups, const SampleKind& kind)
        : lowest(groups.front().low), highest(groups.back().high), all(0), below(0), above(0)
    {
        leaveOutStrangers(&groups);
        low = groups.front().low;
        usual = high = groups.back().high;
        // Strong colours may be negative. Black counts for nothing here: it may be a frame, or the sea.
        const double negative = -kind.white / (kind.areColours ? 2 : 20);
        for (const auto& group : groups) {
            all += std::max(-group.low, group.high) > kind.nearlyBlack() ? group.count : 0;
            below += group.high < negative ? group.count : 0;
            above += group.low > kind.white * 1.1 ? group.count : 0;
        }
        int64_t brighter = 0;
        for (auto group = groups.rbegin(); group != groups.rend() && brighter <= all / 100; ++group) {
            usual = group->high;
            brighter += group->count;
        }
    }

    bool isDark(const SampleKind& kind) const { return kind.areUnlimited && longRange * usual < kind.white; }
};

// Whether the samples range from black to white. Highlights are few, or too bright to be shown with the rest.
bool keepsTones(const Spread& found, const SampleKind& kind)
{
    const double white = kind.white;
    const int mostAbove = kind.areColours ? 2 : found.high > longRange * white ? 3 : 20;
    const int mostBelow = kind.areColours ? 8 : 100;
    if (kind.areNumbers || found.above > found.all / mostAbove || found.below > found.all / mostBelow)
        return false;
    if (found.isDark(kind) && found.above > 0 && widestRange * found.usual < found.high)
        return false;
    // The largest whole number stands for no measurement, but 1 is the white of lamps and captions.
    const bool isBeyond = found.highest > white || (found.highest == white && white > 1);
    const bool hasStranger = found.high <= white / 4 && isBeyond;
    const double brightest = hasStranger ? found.high : std::min(found.highest, white);
    const double darkest = kind.mayBePale ? 0 : std::max(found.lowest, 0.0);
    return kind.haveProfile || brightest - darkest > kind.contrast;
}

}  // namespace

void SampleMeasurements::add(double number)
{
    Group& group = m_groups[groupOf(number)];
    group.low = group.count ? std::min(group.low, number) : number;
    group.high = group.count ? std::max(group.high, number) : number;
    ++group.count;
    m_isPicture |= !m_kind.areNumbers && !m_kind.areUnlimited && m_kind.mayBePale &&
                   number > m_kind.contrast && number < m_kind.white;
}

SampleLevels SampleMeasurements::choose() const
{
    Groups groups;
    std::copy_if(m_groups.begin(), m_groups.end(), std::back_inserter(groups),
                 [](const Group& group) { return group.count > 0; });
    if (groups.empty() || m_isPicture)
        return {};
    const Spread found(std::move(groups), m_kind);
    const double white = m_kind.white, low = found.low, high = found.high;
    const bool isOneLevel =
        high - low <= (m_kind.areColours ? m_kind.nearlyBlack() : 0) && low >= 0 && high <= white;
    // Some programs call any bytes signed: their white is -1.
    const bool areBytes = white == UINT8_MAX && found.lowest >= -1;
    if (isOneLevel || areBytes)
        return {};

    if (keepsTones(found, m_kind)) {
        const bool mayBeMeasured = m_kind.areUnlimited && !m_kind.areColours && !m_kind.haveProfile;
        return {0, 0, found.isDark(m_kind) || (mayBeMeasured && (found.below > 0 || high < white / 4))};
    }
    const double black = m_kind.areColours ? std::min(low, 0.0) : low;
    const double range = m_kind.areColours ? longRange : widestRange;
    const bool hidesRest =
        m_kind.areUnlimited && found.usual > black && range * (found.usual - black) < high - black;
    return {black, hidesRest ? found.usual : high, true};
}
