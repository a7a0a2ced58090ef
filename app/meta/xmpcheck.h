// Keeps packets from the XMP toolkit that it cannot take.
#pragma once

#include <QByteArray>

// The toolkit follows nested elements by recursion and finds names one by one, so a small packet made for it
// overflows the stack or takes minutes. Packets of real files stay far below the limits.
bool isPacketFitForToolkit(const QByteArray& packet);
