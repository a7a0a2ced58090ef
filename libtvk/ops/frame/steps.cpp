/*
 * Carries a chain's steps out on one working bitmap. The first step that succeeds fills it from
 * the source, and later steps change it in place.
 */
#include "libtvk/ops/frame/steps.h"

#include "libtvk/api/blend.h"
#include "libtvk/api/pixeltype.h"

Steps& Steps::in(Pixels pixels)
{
    return then([&](TVK_BITMAP* from, TVK_BITMAP* to) {
        return tvkWith(pixels, from, to, [](TVK_BITMAP*, TVK_BITMAP*) { return tvkOk; });
    });
}

Steps& Steps::inTrueColour()
{
    if (picture()->Type == tvkTypeBit)
        change(tvkMakeTrueColour);
    return in(Pixels::Rgb);
}

Steps& Steps::change(const std::function<short(TVK_BITMAP*)>& operation)
{
    // An operation that works in place needs a copy first, or it would write into the source.
    if (!m_work.Data)
        then(tvkCopy, nullptr);
    if (!m_result)
        m_result = tvkCatch([&] { return operation(&m_work); });
    return *this;
}

Steps& Steps::blend(Steps& layer, int opacity, int mode)
{
    if (!m_result)
        m_result = layer.result();
    return then(tvkCombine, layer.picture(), opacity, mode);
}

Steps Steps::branch()
{
    Steps other(picture());
    other.m_result = m_result;
    return other;
}

short Steps::handOver(TVK_BITMAP* to)
{
    if (to && !m_work.Data)
        then(tvkCopy, nullptr);
    // Without a working bitmap there is nothing to pass on, just the result code.
    return m_result || !m_work.Data ? m_result : m_work.handOver(m_source, to);
}
