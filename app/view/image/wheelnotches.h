// Accumulates the small deltas of touchpads and free-spinning wheels into whole notches.
#pragma once

#include <QWheelEvent>
#include <utility>

class WheelNotches {
public:
    // Returns 1 or -1 when the delta completes a notch, otherwise 0.
    int add(int angle)
    {
        const bool turnsBack = angle != 0 && (angle < 0) != (m_angle < 0);
        m_angle = turnsBack ? angle : m_angle + angle;
        if (std::abs(m_angle) < QWheelEvent::DefaultDeltasPerStep)
            return 0;
        return std::exchange(m_angle, 0) > 0 ? 1 : -1;
    }

private:
    int m_angle = 0;
};
