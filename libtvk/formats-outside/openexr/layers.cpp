/*
 * Picks the channels that make up the picture and, where the library could not find them by
 * itself, writes a file in memory in which it can. findLayers groups channels by part and layer
 * name, and exrChooseLayer ranks the groups and turns the best usable one into an ExrLayer.
 * ExrCopy then writes a header with renamed channels, a new table of places and the blocks of
 * pixels as they are. Since the blocks are not decoded, the channels must keep their number, order
 * and facts; only their names can change.
 */
#include "libtvk/formats-outside/openexr/layers.h"

#include <sys/mman.h>

#include <algorithm>
#include <climits>

#include "libtvk/core/bitmap/memory.h"

namespace {

// The values index Candidate::channels, so roleCount must stay last.
enum Role { Red, Green, Blue, Alpha, Luminance, RedChroma, BlueChroma, X, Z, roleCount };

const int absent = -1;
// Also bounds the search in findLayers, which goes through all layers found so far for each
// channel.
const size_t mostLayers = 500;  // a made-up header can name any number

std::string lowerCase(std::string_view text)
{
    std::string lower(text);
    std::transform(lower.begin(), lower.end(), lower.begin(), tvkLowerCase);
    return lower;
}

int roleOf(std::string_view name)
{
    static const std::pair<std::string_view, Role> roles[] = {
        {"r", Red},         {"red", Red}, {"g", Green},     {"green", Green}, {"b", Blue},
        {"blue", Blue},     {"a", Alpha}, {"alpha", Alpha}, {"y", Luminance}, {"ry", RedChroma},
        {"by", BlueChroma}, {"x", X},     {"z", Z},
    };
    const std::string lower = lowerCase(name);
    for (const auto& [known, role] : roles)
        if (lower == known)
            return role;
    return absent;
}

// What follows the layer's name.
std::string_view endOf(const ExrChannel& channel)
{
    // Without a dot, rfind gives npos, and adding 1 wraps it to 0: "Shadow.R" gives "R", and "R"
    // stays whole.
    return channel.name.substr(channel.name.rfind('.') + 1);
}

struct Candidate {
    size_t part;
    std::string_view layer;  // with its closing "."; empty for the channels that are in none
    // For each role, the index of its channel in the part, or absent.
    std::array<int, roleCount> channels;

    bool has(int role) const { return channels[size_t(role)] != absent; }
    bool hasColours() const { return has(Red) && has(Green) && has(Blue); }
    // Only channels outside layers count as XYZ; in a named layer the same letters are taken for
    // measurements.
    bool isXyz() const { return layer.empty() && !has(Red) && has(X) && has(Luminance) && has(Z); }
};

std::vector<Candidate> findLayers(const ExrHeader& header)
{
    std::vector<Candidate> found;
    for (size_t part = 0; part < header.parts.size(); ++part) {
        const std::vector<ExrChannel>& channels = header.parts[part].channels;
        for (size_t i = 0; i < channels.size(); ++i) {
            const std::string_view end = endOf(channels[i]);
            // Keeps the dot: "Shadow.R" has 8 characters and its end 1, which leaves "Shadow.".
            const std::string_view layer = channels[i].name.substr(0, channels[i].name.size() - end.size());
            const int role = roleOf(end);
            const auto isSame = [&](const Candidate& other) {
                return other.part == part && other.layer == layer;
            };
            auto place = std::find_if(found.begin(), found.end(), isSame);
            if (place == found.end()) {
                // Once the limit is reached, new layers are passed over, but channels of the
                // layers already found are still added.
                if (found.size() == mostLayers)
                    continue;
                place = found.insert(found.end(), {part, layer, {}});
                // The zeros from {} would stand for channel 0 in every role.
                place->channels.fill(absent);
            }
            // If two channels have the same role, such as "R" and "red", the first in the file is
            // kept.
            if (role != absent && !place->has(role))
                place->channels[size_t(role)] = int(i);
        }
    }
    return found;
}

// Renderers store measurements in the same way: directions and places as X, Y and Z, the numbers of objects
// as colours (Cryptomatte).
bool isPicture(const ExrHeader& header, const Candidate& candidate)
{
    const std::string name = lowerCase(candidate.layer) + lowerCase(header.parts[candidate.part].name);
    // Outside layers a single colour is enough; a named layer needs all three, or luminance
    // without X.
    const bool isSingleColour =
        candidate.layer.empty() && (candidate.has(Red) || candidate.has(Green) || candidate.has(Blue));
    return name.find("crypto") == name.npos &&
           (candidate.hasColours() || isSingleColour || candidate.isXyz() ||
            (candidate.has(Luminance) && !candidate.has(X)));
}

// Whether it has one of the names that programs give to the finished picture.
bool isFinished(const ExrHeader& header, const Candidate& candidate)
{
    // The dots make only whole components match. The layer "ViewLayer.Combined." in a part without
    // a name gives "..viewlayer.combined.", which holds ".combined."; "Combined2." would not
    // match.
    const std::string name =
        '.' + lowerCase(header.parts[candidate.part].name) + '.' + lowerCase(candidate.layer);
    for (const char* const known : {".combined.", ".composite.", ".beauty.", ".rgba.", ".rgb.", ".color."})
        if (name.find(known) != name.npos)
            return true;
    return false;
}

// The channels of a file follow one another by name, so the names for the library must do so too. Where the
// program's own names have another order, the colours change places.
void putInOrder(ExrLayer* layer, bool hasThreeColours)
{
    std::vector<ExrLayer::Channel>& channels = layer->channels;
    std::sort(channels.begin(), channels.end(),
              [](const auto& a, const auto& b) { return a.index < b.index; });
    if (std::is_sorted(channels.begin(), channels.end(),
                       [](const auto& a, const auto& b) { return strcmp(a.name, b.name) < 0; }))
        return;
    // Without three colours there is nothing to exchange, and the empty list makes exrChooseLayer
    // pass over this layer.
    if (!hasThreeColours)
        return channels.clear();
    static const char components[] = "RGBA", *const names[] = {"A", "B", "G", "R"};
    // With three channels "A" is left out, and the names start at "B".
    size_t next = std::size(names) - channels.size();
    for (ExrLayer::Channel& channel : channels) {
        // X, Y and Z arrive here as R, G and B, which is not sorted. They are renamed B, G and R,
        // so places becomes 2, 1, 0: X is found where the library puts blue. The old name must be
        // read before it is replaced below.
        layer->places[size_t(strchr(components, *channel.name) - components)] =
            int(std::size(names) - 1 - next);
        channel.name = names[next++];
    }
}

// Whether the library would read other channels, or none.
bool needsCopy(const ExrHeader& header, const ExrLayer& layer)
{
    const std::vector<ExrChannel>& channels = header.parts[layer.part].channels;
    size_t known = 0;
    // With R, G, B and Y side by side, 4 names are known but the layer uses 3, so the library
    // might choose differently. The comparison is exact: a channel named "r" needs a copy too.
    for (const char* const name : {"A", "B", "BY", "G", "R", "RY", "Y"})
        known += size_t(std::count_if(channels.begin(), channels.end(),
                                      [&](const ExrChannel& channel) { return channel.name == name; }));
    const auto isThere = [&](const ExrLayer::Channel& channel) {
        return channels[channel.index].name == channel.name;
    };
    return layer.part > 0 || known > layer.channels.size() ||
           !std::all_of(layer.channels.begin(), layer.channels.end(), isThere);
}

ExrLayer layerOf(const ExrHeader& header, const Candidate& candidate)
{
    ExrLayer layer;
    layer.part = candidate.part;
    layer.isXyz = candidate.isXyz();
    std::vector<std::pair<Role, const char*>> names = {{Red, "R"}, {Green, "G"}, {Blue, "B"}, {Alpha, "A"}};
    if (layer.isXyz)
        names = {{X, "R"}, {Luminance, "G"}, {Z, "B"}, {Alpha, "A"}};
    else if (!candidate.hasColours() && candidate.has(Luminance))
        names = {{Luminance, "Y"}, {RedChroma, "RY"}, {BlueChroma, "BY"}, {Alpha, "A"}};
    for (const auto& [role, name] : names)
        if (candidate.has(role))
            layer.channels.push_back({size_t(candidate.channels[role]), name});
    layer.hasAlpha = candidate.has(Alpha);
    putInOrder(&layer, candidate.hasColours() || layer.isXyz);
    // Must follow putInOrder, which may give the channels other names.
    layer.needsCopy = needsCopy(header, layer);
    return layer;
}

// DWA compression goes by the ends of the channels' names.
bool canCopy(const ExrPart& part, const ExrLayer& layer)
{
    const int firstDwa = 8;
    return part.compression < firstDwa ||
           std::all_of(layer.channels.begin(), layer.channels.end(), [&](const ExrLayer::Channel& channel) {
               // The compressed blocks are copied as they are, so the new name must equal the old
               // end, including its case: "Shadow.R" may become "R", but "Shadow.red" may not.
               return endOf(part.channels[channel.index]) == channel.name;
           });
}

// The channels as the library shall find them. The others keep their places between them, and the ends of
// their names.
void writeChannels(const ExrPart& part, const ExrLayer& layer, ByteWriter& out)
{
    ByteWriter list;
    // Sorts before the library's names, for channels that precede the first wanted one.
    std::string before = "!";
    auto next = layer.channels.begin();
    for (size_t i = 0; i < part.channels.size(); ++i) {
        // Relies on layer.channels being sorted by index, as putInOrder leaves them.
        const bool isWanted = next != layer.channels.end() && next->index == i;
        if (isWanted)
            before = (next++)->name;
        // An unwanted channel takes the previous wanted name as its start, which puts it after
        // that one and before the next. "L.B", "L.Cov", "L.G", "L.R" become "B", "B~.L.Cov", "G",
        // "R". The old name at the end keeps their own order and ending.
        const std::string name = isWanted ? before : before + "~." + std::string(part.channels[i].name);
        list.put(name.c_str(), name.size() + 1);
        list.put(part.channels[i].facts, exrChannelFacts);
    }
    list.u8(0);
    // sizeof counts the literal's final zero as well, so both the name and the type are
    // terminated.
    out.put("channels\0chlist", sizeof "channels\0chlist");
    out.le32(uint32_t(list.size()));
    out.put(list.data(), list.size());
}

void writeHeader(const ExrHeader& header, const ExrLayer& layer, ByteWriter& out)
{
    const ExrPart& part = header.parts[layer.part];
    const uint32_t version = 2, tiled = 0x200, longNames = 0x400;
    out.le32(exrMagic);
    // The copy has a single part, so the flag for several is not set, and tiles are marked by the
    // flag even if the source told them by the part's type. Long names are allowed because
    // writeChannels lengthens some.
    out.le32(version | longNames | (header.isTiled(part) ? tiled : 0));
    for (const ExrPart::Attribute& attribute : part.attributes) {
        if (attribute.name == "channels")
            writeChannels(part, layer, out);
        else
            out.put(attribute.whole.data(), attribute.whole.size());
    }
    out.u8(0);
}

int64_t readPlace(_tvk_iostream_* stream)
{
    uint8_t bytes[8] = {};
    const size_t there = fread(bytes, 1, sizeof bytes, stream->File);
    ByteReader entry(bytes, there);
    // Read in a statement of its own, since the order in which operands of one expression are
    // evaluated is not fixed.
    const uint32_t low = entry.le32();
    return int64_t(uint64_t(entry.le32()) << 32 | low);
}

// Where the blocks of pixels lie.
std::vector<int64_t> readTable(_tvk_iostream_* stream, const ExrHeader& header, size_t part)
{
    const int64_t entrySize = 8;
    int64_t at = int64_t(header.size), end = stream->Size;
    // With several parts, their tables follow one another and chunkCount gives the length of each.
    // With one part, the length shows only from the places themselves.
    if (header.hasSeveralParts()) {
        for (size_t i = 0; i < part; ++i)
            at += entrySize * header.parts[i].chunks;
        end = std::min(end, at + entrySize * header.parts[part].chunks);
    }
    fseeko(stream->File, at, SEEK_SET);
    std::vector<int64_t> places;
    for (; at < end; at += entrySize) {
        places.push_back(readPlace(stream));
        // If the header ends at 400 and the smallest place is 1200, the table has (1200 - 400) / 8
        // = 100 entries. The minimum is taken because the blocks need not be stored in the table's
        // order.
        end = std::min(end, places.back());  // the first block follows the table
    }
    return places;
}

// Returns false if not all of it is there.
bool copyBlock(_tvk_iostream_* stream, int64_t place, bool isTiled, FILE* to)
{
    // The size of the pixels is the last 4 bytes of the head. Before it stand four numbers for a
    // tile, or one for a block of rows.
    const size_t headSize = isTiled ? 20 : 8;
    fseeko(stream->File, place, SEEK_SET);
    ByteReader head(stream, headSize);
    const uint32_t size = head.at(headSize - 4).le32();
    const ByteReader pixels(stream, size);
    return head.size() == headSize && pixels.size() == size &&
           fwrite(head.data() - headSize, headSize, 1, to) &&
           (size == 0 || fwrite(pixels.data(), size, 1, to));
}

bool copyPart(_tvk_iostream_* stream, const ExrHeader& header, const ExrLayer& layer, FILE* to)
{
    const std::vector<int64_t> places = readTable(stream, header, layer.part);
    ByteWriter start;
    writeHeader(header, layer, start);
    // Leaves room for the header and the table, which is complete only after the last block has
    // been written.
    fseeko(to, int64_t(start.size() + 8 * places.size()), SEEK_SET);
    // In files with several parts, each block begins with the number of its part. A file with one
    // part has none, so it is skipped.
    const int64_t partNumber = header.hasSeveralParts() ? 4 : 0;
    for (const int64_t place : places) {
        const int64_t newPlace = ftello(to);
        start.le32(uint32_t(newPlace));
        start.le32(uint32_t(newPlace >> 32));
        // A damaged table may name the same block again and again.
        if (newPlace > stream->Size + int64_t(start.size()) ||
            !copyBlock(stream, place + partNumber, header.isTiled(header.parts[layer.part]), to))
            return false;
    }
    rewind(to);
    // The library opens the file anew by its path, so nothing may remain in this stream's buffer.
    return fwrite(start.data(), start.size(), 1, to) && !fflush(to);
}

}  // namespace

ExrLayer exrChooseLayer(const ExrHeader& header)
{
    const std::vector<Candidate> candidates = findLayers(header);
    ExrLayer best;
    int bestRank = INT_MAX;
    for (const Candidate& candidate : candidates) {
        const ExrPart& part = header.parts[candidate.part];
        // Channels outside layers in the first part come first, then layers with a known name,
        // then the others. Among equals the first one wins, as a later one must have a lower rank.
        const int rank = candidate.layer.empty() && candidate.part == 0 ? 0
                         : isFinished(header, candidate)                ? 1
                                                                        : 2;
        if (rank >= bestRank || !isPicture(header, candidate))
            continue;
        ExrLayer layer = layerOf(header, candidate);
        // Layers that cannot be delivered do not change bestRank, so a later one of the same rank
        // still has its chance.
        if (layer.channels.empty() || (layer.needsCopy && (header.isDeep(part) || !canCopy(part, layer))))
            continue;
        best = std::move(layer);
        bestRank = rank;
    }
    return best;
}

bool exrHoldsMore(const ExrHeader& header, const ExrLayer& layer)
{
    const ExrPart& part = header.parts[layer.part];
    if (!part.display.contains(part.data))  // films are rendered with a border that a later step may need
        return true;
    const auto isDepth = [](const ExrChannel& channel) { return channel.name == "Z"; };
    const auto depths = std::count_if(part.channels.begin(), part.channels.end(), isDepth);
    // R, G, B and Z are 4 channels, not more than 3 + 1, so nothing is reported. One more channel,
    // such as "Shadow.R", makes it true.
    return header.parts.size() > 1 || header.isDeep(part) || layer.isXyz ||
           part.channels.size() > layer.channels.size() + size_t(depths);
}

ExrCopy::ExrCopy(_tvk_iostream_* stream, const ExrHeader& header, const ExrLayer& layer)
    : m_file(nullptr, fclose)
{
    if (stream->Size > tvkMemoryLimit)
        return;
    const int descriptor = memfd_create("exr", MFD_CLOEXEC);
    if (descriptor < 0)
        return;
    m_file.reset(fdopen(descriptor, "w+b"));
    // The path stays empty unless the whole copy succeeded. It names the descriptor that m_file
    // owns, so it is valid only while m_file is open.
    if (m_file && copyPart(stream, header, layer, m_file.get()))
        m_path = "/proc/self/fd/" + std::to_string(descriptor);
}
