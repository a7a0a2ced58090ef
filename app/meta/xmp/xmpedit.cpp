/*
 * Parses on the first call of packet() and then hands out the same object, so that the steps share
 * their changes until write().
 */
#include "app/meta/xmp/xmpedit.h"

#include "app/meta/xmp/xmppacket.h"

XmpMeta& XmpEdit::packet()
{
    return m_packet ? *m_packet : m_packet.emplace(m_list);
}

bool XmpEdit::mentions(std::initializer_list<const char*> words) const
{
    // Looks at the stored packet, so changes not yet written do not count.
    return ::mentions(tvkMetadataGetConst(m_list, tvkMetaXmp), words);
}

bool XmpEdit::write()
{
    return !m_packet || (m_packet->isChanged() ? m_packet->toData(m_list) : m_packet->isReadable());
}
