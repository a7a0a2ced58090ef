// The metadata passed on to a developed picture: the shooting data, but nothing that describes the sensor or
// holds a file offset.
#pragma once

#include <map>
#include <string>

#include "libtvk/core/module.h"

struct RAW;

class RawMetadata {
public:
    // `group` is a tvkExifGroup.
    bool wants(int group, int tag) const;
    // `bytes` is the whole value, as stored in the file.
    void add(int group, int tag, int type, std::string bytes, bool bigEndian);
    void setXmp(std::string packet) { m_xmp = std::move(packet); }

    // These add only what is not there yet.
    void addText(int group, int tag, const std::string& text);
    void addShort(int group, int tag, int value);
    void addFractions(int group, int tag, std::initializer_list<double> values);

    // Fills in missing fields from what identification found, and adds everything to the load context.
    void deliver(const RAW& raw);

private:
    struct Field {
        int type;
        std::string bytes;  // big-endian
    };
    void addShot(const RAW& raw);

    std::map<std::pair<int, int>, Field> m_fields;  // by group and tag
    size_t m_size = 0;
    std::string m_xmp, m_iptc;
};
