// Chains operations into one:
//
//     return Steps(from).in(Pixels::Rgb).then(tvkNegate, nullptr).then(tvkStackBlur, 2).handOver(to);
//
// The source is unchanged until all steps have succeeded. After a failure the remaining steps are skipped,
// and its error code is returned.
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
    // For operations that work only in place.
    Steps& change(const std::function<short(TVK_BITMAP* picture)>& operation);
    // Calls tvkCombine. Fails if the layer's chain has failed.
    Steps& blend(Steps& layer, int opacity, int mode);
    // Starts a second chain from the current picture. It must be finished before this one continues.
    Steps branch();

    short result() const { return m_result; }
    TVK_BITMAP* picture() { return m_work.Data ? &m_work : m_source; }
    short handOver(TVK_BITMAP* to);

private:
    TVK_BITMAP* const m_source;
    OwnedBitmap m_work;
    short m_result = tvkOk;
};
