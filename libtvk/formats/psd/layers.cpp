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
    const bool found = in.be32() == be32Of("8BIM");
    in.skip(8);  // blend mode, opacity, clipping, flags
    return found && tvkStreamSeekFromCurrent(stream, in.be32()) == 0 && !in.cut();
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
    std::vector<PsdLayer>& shown = layers->shown;
    for (int i = 0; i < std::abs(count); ++i) {
        shown.emplace_back();
        if (!readLayer(stream, large, &shown.back()))
            return false;
    }
    if (!shown.empty())
        layers->firstChannels = shown[0].channels.size();
    int64_t place = ftello(stream->File);
    for (PsdLayer& layer : shown) {
        layer.place = place;
        for (const PsdChannel& channel : layer.channels)
            place += channel.size;
    }
    const auto isEmpty = [](const PsdLayer& layer) { return layer.width == 0 || layer.height == 0; };
    shown.erase(std::remove_if(shown.begin(), shown.end(), isEmpty), shown.end());
    return true;
}

}  // namespace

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
