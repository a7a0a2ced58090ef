// The code page of IPTC texts that do not declare UTF-8. Most programs wrote them in that of their computer.
#pragma once

#include "app/meta/iptc/iptc.h"

class XmpMeta;

enum class Decoding {
    Known,
    Likely,   // they read well as Western European
    Guessed,  // letters may be wrong
};

struct IptcCoding {
    int page;
    Decoding decoding;
};

// The record is as it was read from the list. Texts that the XMP has as well tell the code page of all.
IptcCoding iptcCoding(const _tvk_metadatentry* list, const IPTC_DATA& record);
IptcCoding iptcCoding(const XmpMeta& xmp, const IPTC_DATA& record);

QString guessedLettersText();  // for the log

Decoding iptcDecoding(const _tvk_metadatentry* list);

// Of texts that nothing else is known about.
Decoding decodingOf(const QByteArrayList& texts, int page);
