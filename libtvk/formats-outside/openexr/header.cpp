/*
 * Walks through an OpenEXR header held in memory and notes where its contents lie. exrReadHeader
 * checks the magic number and flags, then has readPart go through the attributes of each part. An
 * attribute passes hasSizeOfItsType before readAttribute picks out the few values needed
 * elsewhere. Names, channel facts and the preview are kept as pointers into the reader's bytes, so
 * those must outlive the ExrHeader. The first mismatch or premature end makes the whole header
 * fail.
 */
#include "libtvk/formats-outside/openexr/header.h"

namespace {

// Null if the text has no terminating zero.
const char* readText(ByteReader& in)
{
    const char* const text = reinterpret_cast<const char*>(in.data());
    // Without a zero, strnlen gives all that is left, so the skip below goes one byte past the end
    // and cut() reports it.
    const size_t length = strnlen(text, in.left());
    in.skip(length + 1);
    return in.cut() ? nullptr : text;
}

ExrWindow readWindow(ByteReader& in)
{
    ExrWindow window;
    // The sides are signed 32-bit numbers kept in 64 bits, so that width() cannot overflow: from
    // -2147483648 to 2147483647 it gives 4294967296.
    for (int64_t* side : {&window.left, &window.top, &window.right, &window.bottom})
        *side = int32_t(in.le32());
    return window;
}

void readPreview(ByteReader& in, ExrPart* part)
{
    const uint32_t width = in.le32(), height = in.le32();
    // Dividing avoids a product that could overflow. A preview of 100 x 50 needs 20000 bytes:
    // 20000 / 4 / 100 is 50, just enough. With one byte less it is 49, and the preview is left
    // out.
    if (width == 0 || height == 0 || in.left() / 4 / width < height)
        return;
    part->previewWidth = int(width);
    part->previewHeight = int(height);
    part->preview = in.data();
}

std::vector<ExrChannel> readChannels(ByteReader& in)
{
    std::vector<ExrChannel> channels;
    // An empty name closes the list; a null one means that the bytes ran out before that.
    for (const char* name; (name = readText(in)) && *name;)
        if (const uint8_t* const facts = in.take(exrChannelFacts))
            channels.push_back({name, facts});
    return channels;
}

std::vector<double> readFloats(ByteReader& in)
{
    std::vector<double> numbers;
    // One to three bytes at the end make no number and are left unread.
    while (in.left() >= sizeof(float)) {
        const uint32_t bits = in.le32();
        float number;
        memcpy(&number, &bits, sizeof number);
        numbers.push_back(double(number));
    }
    return numbers;
}

// The library reads an attribute by its type and ignores its stated size. If the two disagree, it would go on
// to parse other attributes than those checked here, possibly with sizes of gigabytes.
bool hasSizeOfItsType(std::string_view type, ByteReader value)
{
    static const std::pair<std::string_view, size_t> sizes[] = {{"box2f", 16},
                                                                {"box2i", 16},
                                                                {"chromaticities", 32},
                                                                {"compression", 1},
                                                                {"deepImageState", 1},
                                                                {"double", 8},
                                                                {"envmap", 1},
                                                                {"float", 4},
                                                                {"int", 4},
                                                                {"keycode", 28},
                                                                {"lineOrder", 1},
                                                                {"m33d", 72},
                                                                {"m33f", 36},
                                                                {"m44d", 128},
                                                                {"m44f", 64},
                                                                {"rational", 8},
                                                                {"tiledesc", 9},
                                                                {"timecode", 8},
                                                                {"v2d", 16},
                                                                {"v2f", 8},
                                                                {"v2i", 8},
                                                                {"v3d", 24},
                                                                {"v3f", 12},
                                                                {"v3i", 12}};
    for (const auto& [name, size] : sizes)
        if (type == name)
            return value.left() == size;
    if (type == "preview") {
        const uint64_t width = value.le32(), height = value.le32();
        // The product of two 32-bit numbers fits into 64 bits. Comparing it with a quarter of the
        // bytes, rather than multiplying it by 4, keeps it so.
        return !value.cut() && value.left() % 4 == 0 && value.left() / 4 == width * height;
    }
    if (type == "chlist") {
        readChannels(value);
        // The list's closing empty name must be the very last byte of the value.
        return !value.cut() && value.left() == 0;
    }
    // Types that are not known here pass with any size.
    return type != "floatvector" || value.left() % 4 == 0;
}

void readAttribute(std::string_view name, ByteReader& value, ExrPart* part)
{
    // Text values have no terminating zero; their length is the attribute's size.
    const std::string_view text(reinterpret_cast<const char*>(value.data()), value.left());
    if (name == "displayWindow") {
        part->display = readWindow(value);
    } else if (name == "dataWindow") {
        part->data = readWindow(value);
    } else if (name == "channels") {
        part->channels = readChannels(value);
    } else if (name == "preview") {
        readPreview(value, part);
    } else if (name == "chromaticities") {
        part->chromaticities = readFloats(value);
    } else if (name == "compression") {
        part->compression = value.u8();
    } else if (name == "chunkCount") {
        part->chunks = value.le32();
    } else if (name == "name") {
        part->name = text;
    } else if (name == "type") {
        part->type = text;
    } else if (name == "tiles") {
        // Tile sizes become a window that starts at 0: a width of 64 gives right = 63, and width()
        // is 64 again. A width of 0 gives -1, which fitsMemory turns down.
        part->tile.right = int64_t(value.le32()) - 1;
        part->tile.bottom = int64_t(value.le32()) - 1;
    }
}

// Each attribute has a name, a type and a size. An empty name ends the list.
bool readPart(ByteReader& in, ExrPart* part)
{
    for (const char* name; (name = readText(in)) && *name;) {
        const char* const type = readText(in);
        const uint32_t size = in.le32();
        const uint8_t* const value = in.take(size);
        // The test for null must come first, since a string_view cannot be made from a null
        // pointer.
        if (!type || !value || !hasSizeOfItsType(type, ByteReader(value, size)))
            return false;
        ByteReader attribute(value, size);
        readAttribute(name, attribute, part);
        // The second view spans name, type, size and value, so that writeHeader can copy the
        // attribute unchanged.
        part->attributes.push_back(
            {name, {name, size_t(reinterpret_cast<const char*>(value) + size - name)}});
    }
    return !in.cut();
}

}  // namespace

bool exrReadHeader(ByteReader& in, ExrHeader* header)
{
    if (in.le32() != exrMagic)
        return false;
    header->flags = in.le32();
    do {
        // The pointer to the new part is used only until the next emplace_back, which may move the
        // parts.
        header->parts.emplace_back();
        if (!readPart(in, &header->parts.back()))
            return false;
    } while (header->hasSeveralParts() && in.left() > 0 && *in.data());
    // The loop only looked at the zero that ends the list of parts. It must be passed, as
    // readTable takes the size as the start of the block tables.
    if (header->hasSeveralParts())
        in.skip(1);
    header->size = in.position();
    return true;
}
