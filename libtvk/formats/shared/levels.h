// How samples become grey levels. Pictures keep their tones; measurements, which may have any unit, are
// stretched over all levels.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

struct SampleLevels {
    double black, white;  // equal when the samples are levels already
    bool areMeasured;     // what was measured can't be told from the levels

    bool areStretched() const { return black < white; }
};

// What is known of a page's samples before they are read.
struct SampleKind {
    double white;     // of a picture
    double contrast;  // which a picture has at least
    bool mayBePale;   // a picture without much contrast is one, too, unless it is black
    bool areNumbers;  // and never a picture
    bool areColours;
    bool areUnlimited;  // may be far brighter than white
    bool haveProfile;   // which says what the tones are

    // Only of fractions: the numbers of satellites are small beside what 32 bits can hold.
    double nearlyBlack() const { return std::min(white / 1e6, 0.5); }
};

// Counts the samples of a page by their size.
class SampleMeasurements {
public:
    struct Group {
        double low, high;
        int64_t count;
    };
    typedef std::vector<Group> Groups;  // from low to high

    explicit SampleMeasurements(const SampleKind& kind) : m_kind(kind), m_groups(1 << 16) {}

    void add(double number);
    // Whether it is a picture whatever else is added.
    bool isPicture() const { return m_isPicture; }
    SampleLevels choose() const;

private:
    const SampleKind m_kind;
    Groups m_groups;
    bool m_isPicture = false;
};
