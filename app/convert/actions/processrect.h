// Reads the rectangle that ProcessBase::processRect adds to the parameters, in the form that operations take.
#pragma once

#include <QRect>

#include "app/core/paramlist.h"

class ProcessRect {
public:
    explicit ProcessRect(const ParamList& params)
    {
        if (const QVariant* const rect = params.find("process_rect"))
            rect->toRect().getRect(&m_rect[0], &m_rect[1], &m_rect[2], &m_rect[3]);
    }

    const int* data() const { return m_rect[2] > 0 && m_rect[3] > 0 ? m_rect : nullptr; }  // null for all

private:
    int m_rect[4] = {};
};
