// Text-level checks and workarounds for XMP packets passed to and from the XMP toolkit.
#pragma once

#include <QByteArray>
#include <initializer_list>

struct _tvk_metadatentry;

// Whether one of the words stands anywhere in the block, which may be null. Parsing it takes longer than
// reading all the rest of a file's header.
bool mentions(const _tvk_metadatentry* block, std::initializer_list<const char*> words);

// Adds the optional x:xmpmeta element, without which the toolkit silently finds nothing. Returns false if the
// text holds no XMP at all.
bool addOuterElement(QByteArray* packet);

// When a text has a default and exactly one other language, the toolkit overwrites the latter with the
// default. A temporary, empty third language prevents that.
QByteArray withLanguageGuards(QByteArray packet);
QByteArray withoutLanguageGuards(const QByteArray& packet);

// Without the xpacket wrapper, which only serves to find packets inside other data.
QByteArray withoutWrapper(const QByteArray& packet);
