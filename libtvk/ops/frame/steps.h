// An operation that is a series of others:
//
//     return Steps(from).in(Pixels::Rgb).then(tvkNegate, nullptr).then(tvkStackBlur, 2).handOver(to);
//
// The source stays as it is until all have succeeded. After a failure the rest is skipped, and its code is
// the answer.
#pragma once

#include "libtvk/ops/frame/frame.h"

class Steps {
public:
    // Only handOver without a destination changes the source.
    explicit Steps(const TVK_BITMAP* source) : m_source(const_cast<TVK_BITMAP*>(source)) {}

    // Calls operation(from, to, arguments...).
    template <class Function, class... Arguments>
    Steps& then(const Function& operation, Arguments... arguments)
    {
        if (!m_result)
            m_result = operation(picture(), m_work.Data ? nullptr : &m_work, arguments...);
        return *this;
    }

    Steps& in(Pixels pixels);  // converts or refuses
    Steps& inTrueColour();     // as Pixels::Rgb, but takes one-bit pictures too
    // For operations that know no destination.
    Steps& change(const std::function<short(TVK_BITMAP* picture)>& operation);
    // As tvkCombine. Fails when the layer has.
    Steps& blend(Steps& layer, int opacity, int mode);
    // Another series that begins with what this one has now, and must end before this one goes on.
    Steps branch();

    short result() const { return m_result; }
    TVK_BITMAP* picture() { return m_work.Data ? &m_work : m_source; }
    short handOver(TVK_BITMAP* to);

private:
    TVK_BITMAP* const m_source;
    OwnedBitmap m_work;
    short m_result = tvkOk;
};
