// The IPTC fields that the program edits, with their template tokens and their counterparts in XMP.
#pragma once

#include <vector>

enum class XmpForm { None, Text, Date, LocalText, Ordered, Unordered };

struct IptcField {
    int dataset;        // of record 2
    const char* label;  // to be translated in the context "InfoIptc"
    const char* token;  // null when templates have none
    const char* property;
    XmpForm form;
};

// The dataset with the time of day that belongs to a date.
inline int iptcTimeOf(const IptcField& date)
{
    return date.dataset + 5;
}

const int iptcEditedFields = 28;  // the first entries; the rest have no editor

const std::vector<IptcField>& iptcFields();
const IptcField* iptcField(int dataset);  // null when the program does not know it
