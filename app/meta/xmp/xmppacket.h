// XMP packets as texts, on their way into the XMP toolkit and back.
#pragma once

#include <QByteArray>

// The toolkit follows nested elements by recursion and finds names one by one, so a small packet made for it
// overflows the stack or takes minutes. Packets of real files stay far below the limits.
bool isPacketFitForToolkit(const QByteArray& packet);

// The element x:xmpmeta is optional, but without it the toolkit finds nothing and does not say so. False for
// a text that holds no XMP at all.
bool addOuterElement(QByteArray* packet);

// Where a text has a default and one other language, the toolkit overwrites the other one with the default.
// An empty third language, there only while the toolkit has the packet, keeps it from doing so.
QByteArray withLanguageGuards(QByteArray packet);
QByteArray withoutLanguageGuards(const QByteArray& packet);
