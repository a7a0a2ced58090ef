#include "libtvk/formats/psd/layers.h"

#include <algorithm>
#include <cstdlib>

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
    layer->opacity = in.u8();
    layer->isClipped = in.u8();
    layer->isHidden = in.u8() & hidden;
    in.skip(1);
    layer->propertiesSize = in.be32();
    layer->properties = ftello(stream->File);
    return found && tvkStreamSeekFromCurrent(stream, layer->propertiesSize) == 0 && !in.cut();
}

// Photoshop stores 16-bit layers in a later "Lr16" block, in a coding that is not read here. The sign of
// their count still tells whether the merged picture is transparent.
bool hasDeepTransparency(_tvk_iostream_* stream, bool large, int64_t end)
{
    const int mostBlocks = 8;                   // "Lr16" is the first or the second
    int64_t skipped = readSize(stream, false);  // the global layer mask
    for (int i = 0; i < mostBlocks && !tvkStreamSeekFromCurrent(stream, skipped); ++i) {
        ByteReader head(stream, 8);
        if (head.be32() != be32Of("8BIM") || ftello(stream->File) >= end)
            break;
        const uint32_t key = head.be32();
        const bool isLayers = key == be32Of("Lr16");
        const int64_t size = readSize(stream, large && (isLayers || key == be32Of("Mt16")));
        if (isLayers)
            return size >= 2 && int16_t(ByteReader(stream, 2).be16()) < 0;
        skipped = (size + 3) / 4 * 4;
    }
    return false;
}

bool readLayers(_tvk_iostream_* stream, bool large, int64_t end, PsdLayers* layers)
{
    if (readSize(stream, large) == 0) {
        layers->onWhite = hasDeepTransparency(stream, large, end);
        return true;
    }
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

enum Section { NoSection, OpenGroup, ClosedGroup, GroupEnd };  // a group's end lies below its layers

struct Properties {
    bool isPlain = true;
    int section = NoSection;
    int fill = 255;  // a second opacity
};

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
    static const char harmless[][5] = {"luni", "lnsr", "lyid", "clbl", "infx", "lspf", "lclr",
                                       "shmd", "fxrp", "TySh", "tySh", "lyvr", "PlLd", "plLd",
                                       "SoLd", "SoLE", "Txt2", "cinf", "sn2P"};
    fseeko(stream->File, layer.properties, SEEK_SET);
    ByteReader in(stream, layer.propertiesSize);
    Properties found;
    const uint32_t maskSize = in.be32();
    in.skip(maskSize);
    const uint32_t rangesSize = in.be32();
    found.isPlain = maskSize == 0 && blendsEverything(in, std::min<size_t>(rangesSize, in.left()));
    const size_t nameSize = in.u8() + size_t(1);
    in.skip((nameSize + 3) / 4 * 4 - 1);
    while (in.left() >= 12) {
        in.skip(4);  // signature
        const uint32_t key = in.be32(), size = in.be32();
        const uint8_t* const data = in.take(size);
        ByteReader value(data, data ? size : 0);
        if (key == be32Of("lsct") || key == be32Of("lsdk"))
            found.section = int(value.be32());
        else if (key == be32Of("iOpa"))
            found.fill = value.u8();
        else if (key == be32Of("knko"))
            found.isPlain &= value.u8() == 0;
        else
            found.isPlain &= std::any_of(std::begin(harmless), std::end(harmless),
                                         [&](const char(&name)[5]) { return key == be32Of(name); });
    }
    found.isPlain &= !in.cut();
    return found;
}

}  // namespace

std::vector<PsdLayer> tvkFindPlainPsdLayers(_tvk_iostream_* stream, const std::vector<PsdLayer>& all)
{
    std::vector<PsdLayer> found;
    std::vector<bool> hiddenGroups;  // those around the layer, the innermost last
    for (auto layer = all.rbegin(); layer != all.rend(); ++layer) {
        const Properties properties = readProperties(stream, *layer);
        const bool isGroup = properties.section == OpenGroup || properties.section == ClosedGroup;
        if (properties.section == GroupEnd) {
            if (!hiddenGroups.empty())
                hiddenGroups.pop_back();
            continue;
        }
        const bool isHidden = layer->isHidden || (!hiddenGroups.empty() && hiddenGroups.back());
        if (isGroup)
            hiddenGroups.push_back(isHidden);
        if (isHidden)
            continue;
        const bool isNormal =
            layer->blending == be32Of("norm") || (isGroup && layer->blending == be32Of("pass"));
        if (!properties.isPlain || !isNormal || layer->isClipped ||
            (isGroup && std::min(layer->opacity, properties.fill) < 255))
            return {};
        if (layer->isEmpty())
            continue;
        found.push_back(*layer);
        found.back().opacity = (layer->opacity * properties.fill + 127) / 255;
    }
    std::reverse(found.begin(), found.end());
    return found;
}

PsdLayers tvkReadPsdLayers(_tvk_iostream_* stream, bool large)
{
    const int64_t size = readSize(stream, large);
    const int64_t end = ftello(stream->File) + size;
    PsdLayers layers;
    if (size > 0 && !readLayers(stream, large, end, &layers))
        layers = {};
    fseeko(stream->File, end, SEEK_SET);
    return layers;
}
