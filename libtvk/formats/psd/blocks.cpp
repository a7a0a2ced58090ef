#include "libtvk/formats/psd/blocks.h"

#include "libtvk/core/beside/beside.h"

int PsdBlock::layers(FileBytes& file) const
{
    return tvkIsListed(key, "Layr Lr16 Lr32") && size >= 2 ? int16_t(file.u16(place)) : 0;
}

bool PsdBlock::holdsOthers(FileBytes& file) const
{
    if (tvkIsListed(key, "lnkD lnk2 lnk3"))
        return size > 0;
    return key == be32Of("Anno") && size >= 8 && file.u32(place + 4) > 0;
}

bool PsdBlocks::next(PsdBlock* block)
{
    const int64_t longestPadding = 3;
    const auto isSignature = [&](int64_t at) { return tvkIsListed(m_file.u32(at), "8BIM 8B64"); };
    for (int64_t padded = m_at + longestPadding; m_at < padded && !isSignature(m_at);)
        ++m_at;
    if (m_at >= m_end || !isSignature(m_at))
        return false;
    block->key = m_file.u32(m_at + 4);
    const bool hasLongSize =
        m_large &&
        tvkIsListed(block->key, "LMsk Lr16 Lr32 Layr Mt16 Mt32 Mtrn Alph FMsk lnk2 FEid FXid PxSD");
    const uint64_t size = hasLongSize ? m_file.u64(m_at + 8) : m_file.u32(m_at + 8);
    block->place = m_at + (hasLongSize ? 16 : 12);
    block->size = int64_t(std::min(size, uint64_t(m_file.size())));
    m_at = block->place + block->size;
    return true;
}
