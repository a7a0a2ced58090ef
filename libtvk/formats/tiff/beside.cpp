// What a page holds beside the picture: layers, notes, other pictures, measured areas, a place on Earth.
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string>

#include "libtvk/core/beside/beside.h"
#include "libtvk/core/oneof.h"
#include "libtvk/formats/psd/blocks.h"
#include "libtvk/formats/tiff/state.h"

namespace {

const uint64_t longestNote = 64;  // more bytes than that are no program's setting

struct TagRange {
    int first, last;
};

// They describe the picture, the device or the program, or are handed over with the metadata.
const TagRange harmless[] = {
    // The common ones, those of faxes, XMP, IPTC, Photoshop's resources, profile and EXIF
    {254, 567},
    {700, 700},
    {33421, 33437},
    {33723, 33723},
    {34377, 34377},
    {34665, 34675},
    {34850, 34869},
    {34908, 34911},
    {36864, 37678},
    {40960, 42240},
    // Windows: thumbnails, ratings, titles, padding
    {769, 771},
    {18246, 18249},
    {20481, 20755},
    {40091, 40095},
    {59932, 59933},
    // Prepress, and programs that render or process pictures
    {32781, 32781},
    {32934, 32934},
    {32953, 32998},
    {33300, 33306},
    {33885, 33885},
    {34016, 34032},
    {34152, 34152},
    {50255, 50255},
    // Cameras, scanners, printers and raw converters
    {28672, 28727},
    {34306, 34310},
    {34821, 34832},
    {34929, 34929},
    {43314, 43314},
    {48129, 48259},
    {50215, 50218},
    {50341, 50341},
    {50455, 50783},
    {50829, 50834},
    {50879, 50907},
    {50931, 51182},
    {52525, 52556},
    // Microscopes and gel scanners
    {33445, 33452},
    {33471, 33471},
    {33560, 33560},
    {33628, 33631},
    {34118, 34122},
    {34361, 34362},
    {34386, 34412},
    {34680, 34699},
    {37706, 37710},
    {50838, 50838},
    {65200, 65200},
    {65325, 65333},
    {65420, 65458},
};

bool isHarmless(int tag)
{
    return std::any_of(std::begin(harmless), std::end(harmless),
                       [&](const TagRange& range) { return tag >= range.first && tag <= range.last; });
}

// Whether anything but an image's window settings lies in what ImageJ adds.
bool holdsMeasuredAreas(const TiffDirectory& directory)
{
    const int sizesTag = 50838, contentTag = 50839;
    const std::vector<uint32_t> sizes = directory.numbers(sizesTag, 1);
    const std::vector<unsigned char> content = directory.data(contentTag);
    const ExifOrder order = {directory.bigEndian()};
    const size_t headSize = std::min(sizes.empty() ? size_t(0) : size_t(sizes[0]), content.size());
    for (size_t at = 4; at + 8 <= headSize; at += 8)
        if (!tvkIsOneOf(order.get(&content[at], 4),
                        {be32Of("info"), be32Of("labl"), be32Of("rang"), be32Of("luts"), be32Of("prop")}))
            return true;
    return content.size() > longestNote && headSize == 0;
}

// Paint programs store their layers as a document inside the picture. What is left of it without layers is
// nothing that one sees.
bool holdsLayers(_tvk_iostream_* stream, const TiffDirectory& directory, const TiffField& field)
{
    const std::string_view name("Adobe Photoshop Document Data Block", 36);
    FileBytes file(stream);
    file.useLittleEndian(!directory.bigEndian());
    const int64_t place = ExifOrder{directory.bigEndian()}.get(field.value, 4);
    if (!file.has(place, name))
        return field.size() > longestNote;
    PsdBlocks blocks(file, place + int64_t(name.size()), place + int64_t(field.size()), false);
    for (PsdBlock block; blocks.next(&block);)
        if (block.layers(file) || block.holdsOthers(file))
            return true;
    return false;
}

// Whether a sub-directory is a picture of its own, and no smaller copy of the page.
bool holdsOtherPictures(_tvk_iostream_* stream, const TiffDirectory& directory)
{
    const size_t mostSearched = 32;
    for (const uint32_t place : directory.numbers(TiffSubDirectories, mostSearched)) {
        TiffDirectory below(stream, directory.bigEndian());
        if (!below.read(place) && below.find(TiffImageWidth) && !tvkIsTiffCopy(below, directory))
            return true;
    }
    return false;
}

// How many pictures lie behind each other, although the file has one directory for them all.
uint32_t countSlices(const TiffDirectory& directory)
{
    const int planesTag = 33629, depthTag = 32997;
    const TiffField* const planes = directory.find(planesTag);
    const std::vector<unsigned char> description = directory.data(TiffImageDescription);
    const std::string text(description.begin(), description.end());
    const size_t images = text.rfind("ImageJ=", 0) == 0 ? text.find("\nimages=") : text.npos;
    return std::max({planes ? planes->count : 1, directory.number(depthTag, 1),
                     images == text.npos ? 1 : uint32_t(strtoul(&text[images + 8], nullptr, 10))});
}

// Devices store long notes of their own. Layers would be longer.
uint32_t unknownField(const TiffDirectory& directory, const TiffField& field)
{
    const uint64_t longestOfDevice = 1 << 17;
    const int recognisedText = 37679, placesOfText = 37681, layers = 50784;
    const bool isPeoples = tvkIsOneOf(
        field.tag, {TiffPrivateAnnotations, recognisedText, recognisedText + 1, placesOfText, layers});
    const bool isDevices = directory.find(TiffMake) && !isPeoples && field.size() <= longestOfDevice;
    return isDevices ? besideFiner : besideMore;
}

}  // namespace

bool tvkIsTiffMap(const TiffDirectory& directory)
{
    static const int mapTags[] = {33550, 33920, 33922, 34264, 34735, 34736, 34737};
    return std::any_of(std::begin(mapTags), std::end(mapTags), [&](int tag) { return directory.find(tag); });
}

bool tvkIsTiffCopy(const TiffDirectory& directory, const TiffDirectory& other)
{
    const int oldSubfileType = 255;
    const uint32_t oldReduced = 2;
    const double rounding = 2;  // pixels
    const auto side = [](const TiffDirectory& page, int tag) { return double(page.number(tag, 0)); };
    const bool isMarked = directory.number(TiffNewSubfileType, 0) & (TiffReducedPicture | TiffMask) ||
                          directory.number(oldSubfileType, 0) == oldReduced;
    // Slides of microscopes have photographs of their label among the copies.
    const double height = side(directory, TiffImageWidth) * side(other, TiffImageLength) /
                          std::max(side(other, TiffImageWidth), 1.0);
    return isMarked && std::abs(height - side(directory, TiffImageLength)) <= rounding;
}

uint32_t tvkBesideTiffPage(_tvk_iostream_* stream, const TiffDirectory& directory, int pages)
{
    const int measuredAreas = 50839;
    const bool holdsMore = tvkIsTiffMap(directory) || holdsOtherPictures(stream, directory) ||
                           holdsMeasuredAreas(directory) || countSlices(directory) > uint32_t(pages);
    uint32_t found = holdsMore ? besideMore : 0;
    for (const TiffField& field : directory.fields())
        if (field.tag == TiffPhotoshopLayers)
            found |= holdsLayers(stream, directory, field) ? besideMore : 0;
        else if (!isHarmless(field.tag) && field.tag != measuredAreas && field.size() > longestNote)
            found |= unknownField(directory, field);
    return found;
}
