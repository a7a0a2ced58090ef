#include "libtvk/formats/psd/layers.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "libtvk/formats/psd/blending.h"
#include "libtvk/formats/psd/blocks.h"
#include "libtvk/formats/psd/psd.h"

namespace {

const int mostChannels = 56;
const int64_t tooLarge = 400000;  // exceeds any valid width or height

// Reads a size, which has 64 bits in large documents (PSB). Damaged sizes are clamped to the file's size.
int64_t readSize(_tvk_iostream_* stream, ByteReader& in, bool large)
{
    const uint64_t high = large ? in.be32() : 0;
    const uint64_t size = high << 32 | in.be32();
    return int64_t(std::min(size, uint64_t(stream->Size)));
}

int64_t readSize(_tvk_iostream_* stream, bool large)
{
    ByteReader in(stream, large ? 8 : 4);
    return readSize(stream, in, large);
}

bool readLayer(_tvk_iostream_* stream, bool large, PsdLayer* layer)
{
    ByteReader head(stream, 18);
    layer->top = int(head.be32());
    layer->left = int(head.be32());
    const int64_t bottom = int(head.be32()), right = int(head.be32());
    const int channels = head.be16();
    if (channels > mostChannels)
        return false;
    layer->width = int(std::clamp<int64_t>(right - layer->left, 0, tooLarge));
    layer->height = int(std::clamp<int64_t>(bottom - layer->top, 0, tooLarge));

    ByteReader in(stream, size_t(channels) * (large ? 10 : 6) + 16);
    for (int i = 0; i < channels; ++i) {
        const int id = int16_t(in.be16());
        layer->channels.push_back({id, readSize(stream, in, large)});
    }
    const int hidden = 2;
    const bool found = in.be32() == be32Of("8BIM");
    layer->blending = in.be32();
    // Some programs write the letters backwards.
    if (const uint32_t turned = __builtin_bswap32(layer->blending); tvkBlendsAsPsd(turned))
        layer->blending = turned;
    layer->opacity = in.u8();
    layer->isClipped = in.u8();
    layer->isHidden = in.u8() & hidden;
    in.skip(1);
    layer->propertiesSize = in.be32();
    layer->properties = ftello(stream->File);
    return found && tvkStreamSeekFromCurrent(stream, layer->propertiesSize) == 0 && !in.cut();
}

bool readLayers(_tvk_iostream_* stream, bool large, PsdLayers* layers)
{
    if (readSize(stream, large) == 0)
        return true;
    ByteReader head(stream, 2);
    const int count = int16_t(head.be16());
    layers->onWhite = count < 0;
    std::vector<PsdLayer>& all = layers->all;
    for (int i = 0; i < std::abs(count); ++i) {
        all.emplace_back();
        if (!readLayer(stream, large, &all.back()))
            return false;
    }
    if (!all.empty())
        layers->firstChannels = all[0].channels.size();
    int64_t place = ftello(stream->File);
    for (PsdLayer& layer : all) {
        layer.place = place;
        for (const PsdChannel& channel : layer.channels)
            place += channel.size;
    }
    std::copy_if(all.begin(), all.end(), std::back_inserter(layers->shown),
                 [](const PsdLayer& layer) { return !layer.isEmpty(); });
    return true;
}

// Photoshop stores 16-bit layers in a later block, in a coding that is not read here. The sign of their count
// still tells whether the merged picture is transparent.
void readBlocks(_tvk_iostream_* stream, bool large, int64_t start, int64_t end, PsdLayers* layers)
{
    FileBytes file(stream);
    const int64_t size = int64_t(large ? file.u64(start) : file.u32(start));
    const int64_t mask = start + (large ? 8 : 4) + std::clamp<int64_t>(size, 0, file.size());
    PsdBlocks blocks(file, mask + 4 + file.u32(mask), end, large);
    for (PsdBlock block; blocks.next(&block);) {
        const int count = block.layers(file);
        layers->onWhite |= count < 0;
        layers->hasDeep |= count != 0;
        layers->hasOthers |= block.holdsOthers(file);
    }
}

enum Section { NoSection, OpenGroup, ClosedGroup, GroupEnd };  // a group's end lies below its layers

struct Properties {
    bool isPlain = true;
    bool isMade = false;  // from a text or a placed file, which can still be changed
    int section = NoSection;
    uint32_t blending = 0;
    int fill = 255;          // a second opacity
    bool clipsApart = true;  // the layers clipped to it are blended with it first
    PsdMask mask = {};
};

// False for masks that are drawn from a shape or softened.
bool readMask(ByteReader in, PsdMask* mask)
{
    enum { Moved = 1, Disabled = 2 };
    if (in.size() == 0)
        return true;
    mask->top = int(in.be32());
    mask->left = int(in.be32());
    const int64_t bottom = int(in.be32()), right = int(in.be32());
    mask->width = int(std::clamp<int64_t>(right - mask->left, 0, tooLarge));
    mask->height = int(std::clamp<int64_t>(bottom - mask->top, 0, tooLarge));
    mask->outside = in.u8();
    const int flags = in.u8();
    mask->isUsed = !(flags & Disabled);
    return !in.cut() && (!mask->isUsed || flags == 0);
}

// Source and target ranges that take part in the blending: two levels for black and two for white.
bool blendsEverything(ByteReader& in, size_t size)
{
    bool whole = true;
    for (size_t i = 0; i + 4 <= size; i += 4)
        whole &= in.be32() == 0x0000FFFF;
    in.skip(size % 4);
    return whole;
}

Properties readProperties(_tvk_iostream_* stream, const PsdLayer& layer)
{
    // They change nothing in the layer's stored pixels: names, locks, the source of texts and of placed
    // files.
    static const char harmless[][5] = {"luni", "lnsr", "lyid", "infx", "lspf", "lclr",
                                       "shmd", "fxrp", "TySh", "tySh", "lyvr", "PlLd",
                                       "plLd", "SoLd", "SoLE", "Txt2", "cinf", "sn2P"};
    fseeko(stream->File, layer.properties, SEEK_SET);
    ByteReader in(stream, layer.propertiesSize);
    Properties found;
    found.blending = layer.blending;
    const uint32_t maskSize = in.be32();
    const uint8_t* const mask = in.take(maskSize);
    const bool hasPlainMask = readMask(ByteReader(mask, mask ? maskSize : 0), &found.mask);
    const uint32_t rangesSize = in.be32();
    found.isPlain = hasPlainMask && blendsEverything(in, std::min<size_t>(rangesSize, in.left()));
    const size_t nameSize = in.u8() + size_t(1);
    in.skip((nameSize + 3) / 4 * 4 - 1);
    bool isText = false;
    while (in.left() >= 12) {
        in.skip(4);  // signature
        const uint32_t key = in.be32(), size = in.be32();
        const uint8_t* const data = in.take(size);
        ByteReader value(data, data ? size : 0);
        isText |= key == be32Of("TySh");
        found.isMade |= tvkIsListed(key, "TySh tySh Txt2 PlLd plLd SoLd SoLE");
        if (key == be32Of("lsct") || key == be32Of("lsdk")) {
            found.section = int(value.be32());
            value.skip(4);  // signature
            if (value.left() >= 4)
                found.blending = value.be32();  // which counts for a group
        } else if (key == be32Of("iOpa")) {
            found.fill = value.u8();
        } else if (key == be32Of("clbl")) {
            found.clipsApart = value.u8();
        } else if (key == be32Of("knko")) {
            found.isPlain &= value.u8() == 0;
        } else {
            found.isPlain &= std::any_of(std::begin(harmless), std::end(harmless),
                                         [&](const char(&name)[5]) { return key == be32Of(name); });
        }
    }
    // Some programs leave it to the reader to draw a text.
    found.isPlain &= !(isText && layer.isEmpty());
    // To these modes the two opacities are not the same.
    const bool tellsOpacitiesApart = tvkIsListed(found.blending, "diff lddg lbrn div  idiv");
    found.isPlain &= !in.cut() && (found.fill == 255 || !tellsOpacitiesApart);
    return found;
}

class Planner {
public:
    Planner(_tvk_iostream_* stream, const std::vector<PsdLayer>& all) : m_all(all), m_heads(all.size())
    {
        for (const PsdLayer& layer : all)
            m_properties.push_back(readProperties(stream, layer));
    }

    // False when a step is missing.
    bool plan(std::vector<PsdStep>* steps)
    {
        if (!findGroups())
            return false;
        m_steps = steps;
        for (size_t i = 0; i < m_all.size();)
            if (!add(&i, 0))
                return false;
        return true;
    }

private:
    // m_heads: for the end of a group, the layer that names it; for others themselves.
    bool findGroups()
    {
        std::vector<size_t> open;
        for (size_t i = 0; i < m_all.size(); ++i) {
            m_heads[i] = i;
            if (m_properties[i].section == GroupEnd) {
                open.push_back(i);
            } else if (m_properties[i].section != NoSection) {
                if (open.empty())
                    return false;
                m_heads[open.back()] = i;
                open.pop_back();
            }
        }
        return open.empty();
    }

    // Adds the layer or group that begins at *next with those clipped to it, and moves *next behind them.
    bool add(size_t* next, int depth)
    {
        const int deepest = 10;  // as in Photoshop
        const size_t start = *next, head = m_heads[start], clipped = head + 1;
        size_t end = clipped;
        while (end < m_all.size() && m_properties[end].section == NoSection && m_all[end].isClipped)
            ++end;
        *next = end;
        if (m_all[head].isHidden)
            return true;
        const auto isShown = [](const PsdLayer& layer) { return !layer.isHidden; };
        const bool isGroup = head != start,
                   hasClipped = std::any_of(&m_all[0] + clipped, &m_all[0] + end, isShown);
        const PsdStep whole = stepOf(PsdStep::End, head);
        const bool passes = isGroup && whole.blending == be32Of("pass");
        if (!m_properties[head].isPlain || depth > deepest || m_all[head].isClipped ||
            (hasClipped && !m_properties[head].clipsApart) ||
            (passes && (whole.opacity < 255 || whole.mask.isUsed || hasClipped)))
            return false;
        const bool isApart = (isGroup && !passes) || hasClipped;
        if (isApart)
            m_steps->push_back({PsdStep::Begin, &m_all[head], 0, 0, false, {}});
        for (size_t inner = start + 1; inner < head;)
            if (!add(&inner, depth + 1))
                return false;
        if (!isGroup)
            m_steps->push_back(stepOf(PsdStep::Draw, head));
        if (!isApart)
            return true;
        if (!isGroup) {
            m_steps->back().blending = be32Of("norm");
            m_steps->back().opacity = 255;
        }
        for (size_t i = clipped; i < end; ++i) {
            if (m_all[i].isHidden)
                continue;
            if (!m_properties[i].isPlain)
                return false;
            m_steps->push_back(stepOf(PsdStep::Draw, i));
        }
        m_steps->push_back(whole);
        m_steps->back().mask.isUsed &= isGroup;
        return true;
    }

    PsdStep stepOf(decltype(PsdStep::kind) kind, size_t index) const
    {
        const PsdLayer& layer = m_all[index];
        const Properties& properties = m_properties[index];
        return {kind,
                &layer,
                properties.blending,
                (layer.opacity * properties.fill + 127) / 255,
                layer.isClipped,
                properties.mask};
    }

    const std::vector<PsdLayer>& m_all;
    std::vector<Properties> m_properties;
    std::vector<size_t> m_heads;
    std::vector<PsdStep>* m_steps = nullptr;
};

bool areSame(FileBytes& file, int64_t at, int64_t other, int64_t size, bool wholly)
{
    for (int64_t done = 0; done < size; done += FileBytes::largestPiece) {
        const std::string piece(file.piece(at + done, size - done));
        if (piece.empty() || !file.has(other + done, piece))
            return false;
        if (!wholly)
            break;
    }
    return true;
}

// Compares the channels as they lie in the file. The merged picture has the sizes of all packed rows in
// front.
bool isStoredAsMerged(_tvk_iostream_* stream, const PsdLayer& layer, const PsdMerged& merged, bool wholly)
{
    const int packed = 1, codingSize = 2, count = int(layer.channels.size());
    FileBytes file(stream);
    const int coding = file.u16(merged.place);
    const int64_t sizes = coding == packed ? int64_t(merged.height) * (merged.large ? 4 : 2) : 0;
    int64_t data = merged.place + codingSize + sizes * merged.channels;
    for (int c = 0; c < count; ++c) {
        int64_t place = layer.place;
        auto channel = layer.channels.begin();
        for (; channel != layer.channels.end() && (channel->id + count) % count != c; ++channel)
            place += channel->size;
        if (channel == layer.channels.end() || channel->id < PsdTransparency || coding > packed ||
            file.u16(place) != coding || channel->size <= codingSize + sizes)
            return false;
        const int64_t dataSize = channel->size - codingSize - sizes;
        if (!areSame(file, place + codingSize, merged.place + codingSize + sizes * c, sizes, true) ||
            !areSame(file, place + codingSize + sizes, data, dataSize, wholly))
            return false;
        data += dataSize;
    }
    return count == merged.channels;
}

}  // namespace

bool tvkHasPsdAdjustments(_tvk_iostream_* stream, const std::vector<PsdLayer>& all)
{
    return std::any_of(all.begin(), all.end(), [&](const PsdLayer& layer) {
        if (!layer.isEmpty())
            return false;
        const Properties properties = readProperties(stream, layer);
        return properties.section == NoSection && !properties.isPlain;
    });
}

bool tvkIsFlatPsd(_tvk_iostream_* stream, const PsdLayers& layers, const PsdMerged& merged, bool wholly)
{
    if (layers.all.size() != 1 || layers.hasDeep || layers.hasOthers)
        return false;
    const PsdLayer& layer = layers.all[0];
    if (layer.left != 0 || layer.top != 0 || layer.width != merged.width || layer.height != merged.height ||
        layer.isHidden || layer.isClipped || layer.opacity < 255)
        return false;
    const Properties properties = readProperties(stream, layer);
    return properties.isPlain && !properties.isMade && properties.section == NoSection &&
           properties.fill == 255 && properties.blending == be32Of("norm") &&
           isStoredAsMerged(stream, layer, merged, wholly);
}

std::vector<PsdStep> tvkPlanPsdLayers(_tvk_iostream_* stream, const std::vector<PsdLayer>& all)
{
    std::vector<PsdStep> steps;
    const auto isKnown = [](const PsdStep& step) {
        return step.kind == PsdStep::Begin || tvkBlendsAsPsd(step.blending);
    };
    if (!Planner(stream, all).plan(&steps) || !std::all_of(steps.begin(), steps.end(), isKnown))
        return {};
    return steps;
}

PsdLayers tvkReadPsdLayers(_tvk_iostream_* stream, bool large)
{
    const int64_t size = readSize(stream, large);
    const int64_t start = ftello(stream->File), end = start + size;
    PsdLayers layers;
    if (size > 0 && !readLayers(stream, large, &layers))
        layers = {};
    if (size > 0)
        readBlocks(stream, large, start, end, &layers);
    fseeko(stream->File, end, SEEK_SET);
    return layers;
}
