/*
 * Finds the bytes of an EXIF block that a change has orphaned, and closes the gaps. A Layout lists
 * the extents that the directories refer to and the positions of the offsets that lead there. The
 * constructor marks those extents Freed; after the caller's change, close marks what is still
 * referenced Kept, so that Freed remains on the orphaned bytes. close then zeroes these, corrects
 * the offsets and moves the data up. The entry must keep its size between the two calls, because
 * the marks are counted by byte position.
 */
#include "libtvk/core/exif/room.h"

#include <algorithm>
#include <cstring>

namespace {

enum Use : unsigned char { Unknown, Freed, Kept };

struct Extent {
    uint32_t place, size;
};

// The bytes that a block's directories refer to, and the positions of the offsets that point to them.
struct Layout {
    explicit Layout(const ExifBlock& block);

    void addDirectory(const ExifBlock& block, const ExifDirectory& directory);
    void addPicture(const ExifBlock& block, const ExifField* offset, const ExifField* length);

    std::vector<Extent> extents;
    std::vector<uint32_t> links;
};

Layout::Layout(const ExifBlock& block) : links(block.links())
{
    extents.push_back({0, std::min(block.size(), 8u)});
    for (const ExifDirectory& directory : block.directories())
        addDirectory(block, directory);

    std::sort(extents.begin(), extents.end(), [](Extent a, Extent b) { return a.place < b.place; });
    std::sort(links.begin(), links.end());
    // Each link must occur once, or close would correct its offset twice.
    links.erase(std::unique(links.begin(), links.end()), links.end());
}

void Layout::addDirectory(const ExifBlock& block, const ExifDirectory& directory)
{
    const uint32_t withNext = directory.end() + 4;
    // The block may end before the four bytes of the next offset.
    extents.push_back({directory.place, std::min(withNext, block.size()) - directory.place});
    for (size_t i = directory.first; i < directory.first + directory.count; ++i) {
        const ExifField& field = block.fields()[i];
        // A value inside its entry is covered by the directory's extent and has no offset to
        // correct.
        if (field.data == field.entry + 8 || !field.size)
            continue;
        extents.push_back({field.data, field.size});
        links.push_back(field.entry + 8);
    }
    addPicture(block, block.find(directory, ExifThumbnailOffset), block.find(directory, ExifThumbnailLength));
    // The main picture's offsets were copied from another file and are dangling.
    if (directory.group == ExifReduced)
        addPicture(block, block.find(directory, ExifStripOffsets),
                   block.find(directory, ExifStripByteCounts));
}

void Layout::addPicture(const ExifBlock& block, const ExifField* offset, const ExifField* length)
{
    // Only a single offset is followed. A picture in several strips stays Unknown and is left to
    // keepUnknown.
    if (!offset || !length || !isExifOffsetType(offset->type) || offset->count != 1)
        return;
    const uint32_t place = block.order().get(block.at(offset->data), 4);
    const double size = block.number(*length);
    if (place >= block.size() || !(size > 0))
        return;
    extents.push_back({place, uint32_t(std::min<double>(size, block.size() - place))});
    links.push_back(offset->data);
}

void mark(std::vector<unsigned char>& uses, const Layout& layout, Use use)
{
    // Relies on the extents being sorted by place. done skips what is marked already, so fields
    // that share the same bytes do not fill them again.
    uint32_t done = 0;
    for (const Extent extent : layout.extents) {
        const uint32_t from = std::max(extent.place, done), end = extent.place + extent.size;
        if (from >= end)
            continue;
        std::fill(uses.begin() + from, uses.begin() + end, use);
        done = end;
    }
}

// Calls function(from, end) for each run of bytes whose use passes the test.
template <class Test, class Function>
void eachRun(const std::vector<unsigned char>& uses, Test test, Function function)
{
    for (auto from = uses.begin(); (from = std::find_if(from, uses.end(), test)) != uses.end();) {
        const auto end = std::find_if_not(from, uses.end(), test);
        function(uint32_t(from - uses.begin()), uint32_t(end - uses.begin()));
        from = end;
    }
}

// Keeps unreferenced bytes, unless they are padding. Returns the position from which data may be moved.
uint32_t keepUnknown(std::vector<unsigned char>& uses, const ExifBlock& block)
{
    // The block was read after the change, so a maker note that was just removed holds nothing in
    // place.
    uint32_t firstMovable = 0;
    for (const ExifField& field : block.fields())
        if (field.tag == ExifMakerNote)
            firstMovable = std::max(firstMovable, field.data + field.size);

    const auto isUnknown = [](unsigned char use) { return use == Unknown; };
    eachRun(uses, isUnknown, [&](uint32_t from, uint32_t end) {
        // Zeros stay Unknown, which findGaps treats as free if removed data adjoins them.
        if (std::all_of(block.at(from), block.at(end), [](unsigned char byte) { return !byte; }))
            return;
        std::fill(uses.begin() + from, uses.begin() + end, Kept);
        firstMovable = std::max(firstMovable, end);
    });
    return firstMovable;
}

// A range of removed bytes, and the total removed up to its end.
struct Gap {
    uint32_t place, size, sum;
};

// Zeroes the removed data. Each gap includes the adjacent padding, but always has an even length, because the
// data after it must stay word-aligned.
std::vector<Gap> findGaps(const std::vector<unsigned char>& uses, const ExifBlock& block,
                          uint32_t firstMovable)
{
    std::vector<Gap> gaps;
    uint32_t sum = 0;
    const auto isFree = [](unsigned char use) { return use != Kept; };
    eachRun(uses, isFree, [&](uint32_t from, uint32_t end) {
        // Padding alone is no gap; there must be removed data in the run.
        if (std::find(uses.begin() + from, uses.begin() + end, Freed) == uses.begin() + end)
            return;
        memset(block.at(from), 0, end - from);
        // The zeroing above covers the whole run, while only the part behind firstMovable is
        // closed.
        from = std::max(from, firstMovable);
        // A run from 101 to 120 has 19 bytes, so 101 stays as padding and 18 go.
        if (end < block.size() && (end - from) % 2)
            ++from;
        if (from >= end)
            return;
        sum += end - from;
        gaps.push_back({from, end - from, sum});
    });
    return gaps;
}

}  // namespace

ExifRoom::ExifRoom(const ExifBlock& block) : m_use(block.size(), Unknown)
{
    mark(m_use, Layout(block), Freed);
}

void ExifRoom::close(_tvk_metadatentry* entry)
{
    const ExifBlock block(entry);
    const Layout layout(block);
    mark(m_use, layout, Kept);
    const uint32_t firstMovable = keepUnknown(m_use, block);
    const std::vector<Gap> gaps = findGaps(m_use, block, firstMovable);
    if (gaps.empty())
        return;

    // Subtracts what is removed before the offset. With gaps of 20 bytes at 100 and 10 at 200, 60
    // stays, 150 becomes 130 and 250 becomes 220.
    const auto moved = [&](uint32_t offset) {
        const auto behind =
            std::upper_bound(gaps.begin(), gaps.end(), offset,
                             [](uint32_t place, const Gap& gap) { return place < gap.place; });
        return behind == gaps.begin() ? offset : offset - behind[-1].sum;
    };
    // Must come before the bytes move, because the links are positions in the old arrangement.
    for (const uint32_t link : layout.links)
        block.order().put(block.at(link), 4, moved(block.order().get(block.at(link), 4)));

    // Each stretch between two gaps moves up behind the one before. With the same gaps, the bytes
    // from 120 to 200 go to 100, and those from 210 on go to 180.
    uint32_t end = gaps.front().place;
    for (size_t i = 0; i < gaps.size(); ++i) {
        const uint32_t from = gaps[i].place + gaps[i].size;
        const uint32_t to = i + 1 < gaps.size() ? gaps[i + 1].place : block.size();
        memmove(block.at(end), block.at(from), to - from);
        end += to - from;
    }
    memset(block.at(end), 0, block.size() - end);
    entry->Size -= int(block.size() - end);
}

void exifCutRest(_tvk_metadatentry* entry)
{
    const ExifBlock block(entry);
    uint32_t end = 0;
    for (const Extent extent : Layout(block).extents)
        end = std::max(end, extent.place + extent.size);
    // Without a directory only the header's extent is known, and cutting there would drop
    // everything else.
    if (!block.directories().empty())
        entry->Size -= int(block.size() - end);
}
