// How the pictures of a file are coded.
#include <algorithm>
#include <map>

#include "libtvk/formats-outside/heif/items.h"
#include "libtvk/formats-outside/heif/sequence.h"

namespace {

struct Property {
    uint32_t type = 0;
    HeifSequence sequence;  // of "hvcC"
    bool isAlpha = false;
    int turn = 0;  // the quarters of "irot" to the left, or the axis of "imir"
};

HeifSequence readDecoderSetup(FileBytes& file, const Box& box)
{
    HeifSequence found;
    int64_t at = box.start + 23;
    for (int lists = file.u8(at - 1); lists > 0; --lists) {
        at += 3;
        for (int units = file.u16(at - 2); units > 0 && at < box.end && at < file.size(); --units) {
            const int64_t size = file.u16(at);
            const int kind = file.u16(at + 2) >> 3, sequence = 33 << 6;  // of the base layer
            const int64_t needed = 1024;
            if (kind == sequence) {
                const HeifSequence next =
                    hevcSequence(std::string(file.piece(at + 2, std::min(size, needed))));
                found.pixels = std::max(found.pixels, next.pixels);
                found.hasRandomColours |= next.hasRandomColours;
            }
            at += 2 + size;
        }
    }
    return found;
}

Property readProperty(FileBytes& file, const Box& box)
{
    Property property;
    property.type = box.type;
    if (box.type == be32Of("hvcC")) {
        property.sequence = readDecoderSetup(file, box);
    } else if (box.type == be32Of("irot") || box.type == be32Of("imir")) {
        property.turn = file.u8(box.start) & 3;
    } else if (box.type == be32Of("auxC")) {
        const std::string_view name = file.piece(box.start + 4, box.end - box.start - 4);
        property.isAlpha = name.find(":alpha") != name.npos || name.find("auxid:1") != name.npos;
    }
    return property;
}

std::vector<Property> readProperties(FileBytes& file, const Box& list)
{
    const size_t most = 0x7FFF;  // that items can name
    std::vector<Property> all;
    tvkEachBox(file, list.start, list.end, [&](const Box& box) {
        if (all.size() < most)
            all.push_back(readProperty(file, box));
    });
    return all;
}

struct Part {
    uint32_t whole = 0;
    int uses = 0;
};

// The picture, its auxiliary pictures, and the tiles of all these, each with the one that it belongs to.
std::map<uint32_t, Part> findParts(FileBytes& file, const Box& references, uint32_t picture)
{
    std::map<uint32_t, Part> parts = {{picture, {picture, 1}}};
    const int deepest = 3;  // a turned copy of a picture of tiles
    for (int depth = 0; depth <= deepest; ++depth)
        heifEachReference(file, references, [&](const HeifReference& reference) {
            if (reference.type == be32Of("auxl") && !reference.to.empty() && reference.to[0] == picture)
                parts.insert({reference.from, {reference.from, 1}});
            const auto whole = parts.find(reference.from);
            if (reference.type != be32Of("dimg") || whole == parts.end())
                return;
            for (const uint32_t tile : reference.to)
                parts.insert({tile, {whole->second.whole}});
        });
    heifEachReference(file, references, [&](const HeifReference& reference) {
        for (const uint32_t tile : reference.to)
            if (reference.type == be32Of("dimg") && parts.count(reference.from) && parts.count(tile))
                ++parts[tile].uses;
    });
    return parts;
}

typedef std::vector<const Property*> Properties;

// For each item in an "ipma" box.
void eachItem(FileBytes& file, const Box& box, const std::vector<Property>& all,
              const std::function<void(uint32_t, const Properties&)>& visit)
{
    const bool hasShortIds = file.u8(box.start) == 0, isWide = file.u8(box.start + 3) & 1;
    const int idSize = hasShortIds ? 2 : 4, size = isWide ? 2 : 1;
    for (int64_t at = box.start + 8; at < box.end && at < file.size();) {
        const uint32_t id = hasShortIds ? file.u16(at) : file.u32(at);
        at += idSize;
        Properties properties;
        for (int left = file.u8(at++); left > 0; --left, at += size) {
            const size_t number = isWide ? file.u16(at) & 0x7FFF : file.u8(at) & 0x7F;
            if (number > 0 && number <= all.size())
                properties.push_back(&all[number - 1]);
        }
        visit(id, properties);
    }
}

void turnPadding(const Property& property, HeifCoding* coding)
{
    bool &left = coding->isPaddedLeft, &above = coding->isPaddedAbove;
    if (property.type == be32Of("imir")) {
        bool& swapped = property.turn & 1 ? left : above;
        swapped = !swapped;
    }
    for (int i = 0; property.type == be32Of("irot") && i < property.turn; ++i) {
        std::swap(left, above);
        above = !above;
    }
}

// One of the pictures that findParts tells apart.
struct Whole {
    HeifCoding coding;
    bool isDecoded = false;  // of the auxiliary pictures only the transparency is
};

void addSequence(const HeifSequence& sequence, int uses, HeifCoding* coding)
{
    const int64_t most = int64_t(1) << 40;
    coding->pixels = std::min(most, coding->pixels + uses * sequence.pixels);
    coding->hasRandomColours |= sequence.hasRandomColours;
}

typedef std::map<uint32_t, Whole> Wholes;

struct Layout {
    std::map<uint32_t, Part> parts;
    std::vector<Property> properties;
    std::vector<Box> users;  // of the properties
    Box places;
};

Layout readLayout(FileBytes& file, const Box& meta, uint32_t picture)
{
    Layout layout;
    layout.parts[picture] = {picture, 1};
    tvkEachBox(file, meta.start + 4, meta.end, [&](const Box& box) {
        if (box.type == be32Of("iref"))
            layout.parts = findParts(file, box, picture);
        if (box.type == be32Of("iloc"))
            layout.places = box;
        if (box.type == be32Of("iprp"))
            tvkEachBox(file, box.start, box.end, [&](const Box& inner) {
                if (inner.type == be32Of("ipco"))
                    layout.properties = readProperties(file, inner);
                else if (inner.type == be32Of("ipma"))
                    layout.users.push_back(inner);
            });
    });
    return layout;
}

void addProperties(FileBytes& file, const Layout& layout, uint32_t picture, Wholes* wholes)
{
    for (const Box& box : layout.users)
        eachItem(file, box, layout.properties, [&](uint32_t id, const Properties& properties) {
            const auto part = layout.parts.find(id);
            if (part == layout.parts.end())
                return;
            Whole& whole = (*wholes)[part->second.whole];
            for (const Property* const property : properties) {
                addSequence(property->sequence, part->second.uses, &whole.coding);
                whole.isDecoded |= property->isAlpha;
                if (id == picture)
                    turnPadding(*property, &whole.coding);
            }
        });
}

// The properties of AV1 pictures don't say how large they really are.
void addAv1Pictures(FileBytes& file, const Layout& layout, Wholes* wholes)
{
    const int64_t needed = 128;
    heifEachPlace(file, layout.places, [&](uint32_t id, int64_t start, int64_t) {
        const auto part = layout.parts.find(id);
        if (part != layout.parts.end())
            addSequence(av1Sequence(file.piece(start, needed)), part->second.uses,
                        &(*wholes)[part->second.whole].coding);
    });
}

}  // namespace

HeifCoding heifCodingOf(FileBytes& file, const Box& meta, uint32_t picture)
{
    const Layout layout = readLayout(file, meta, picture);
    Wholes wholes;
    wholes[picture].isDecoded = true;
    addProperties(file, layout, picture, &wholes);
    if (!wholes[picture].coding.pixels)
        addAv1Pictures(file, layout, &wholes);
    HeifCoding coding = wholes[picture].coding;
    for (const auto& [id, whole] : wholes) {
        if (id == picture || !whole.isDecoded)
            continue;
        coding.pixels += whole.coding.pixels;
        coding.hasRandomColours |= whole.coding.hasRandomColours;
    }
    return coding;
}
