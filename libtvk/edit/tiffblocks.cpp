// The IPTC records, image resources and XMP packet of a TIFF file's first page, changed in place.
//
// Offsets in tags that nobody knows may lead anywhere in a TIFF file, so no byte moves or is overwritten: new
// values and a new first directory are appended, and the header points there.
#include <algorithm>

#include "libtvk/core/exceptions.h"
#include "libtvk/edit/edit.h"
#include "libtvk/edit/wholefile.h"
#include "libtvk/formats/tiff/directory.h"
#include "libtvk/formats/tiff/tags.h"

namespace {

const size_t headerSize = 8, firstDirectoryLink = 4, countSize = 2, fieldSize = 12, linkSize = 4;

const struct {
    uint16_t tag, type;
    std::string tvkTiffBlocks::*block;
} blockFields[] = {
    {TiffXmp, ExifByte, &tvkTiffBlocks::xmp},
    {TiffIptc, ExifUndefined, &tvkTiffBlocks::iptc},
    {TiffPhotoshop, ExifByte, &tvkTiffBlocks::resources},
};

struct FirstPage {
    ExifOrder order;
    std::vector<TiffField> fields;
    std::string nextLink;  // as it stands in the file
    tvkTiffBlocks blocks;
};

short readFirstPage(const std::string& file, FirstPage* page)
{
    const auto* const bytes = reinterpret_cast<const unsigned char*>(file.data());
    if (file.size() < headerSize || (memcmp(bytes, "II*\0", 4) && memcmp(bytes, "MM\0*", 4)))
        return tvkNotRecognised;
    const MemoryStream stream(bytes, file.size());
    if (!stream)
        return tvkNoMemory;
    page->order = {file[0] == 'M'};
    const uint32_t place = page->order.get(bytes + firstDirectoryLink, linkSize);
    TiffDirectory directory(stream, page->order.bigEndian);
    if (const short failure = directory.read(place))
        return failure;
    page->fields = directory.fields();
    page->nextLink = file.substr(place + countSize + page->fields.size() * fieldSize, linkSize);
    page->nextLink.resize(linkSize);

    // In a file that was cut off, what is appended would take the place of what is missing.
    const auto isInside = [&](uint64_t start, uint64_t size) { return start + size <= file.size(); };
    for (const TiffField& field : page->fields)
        if (field.size() > sizeof field.value && !isInside(page->order.get(field.value, 4), field.size()))
            return tvkReadError;
    const bool isTiled = directory.find(ExifTileOffsets);
    const auto starts = directory.numbers(isTiled ? ExifTileOffsets : ExifStripOffsets, file.size());
    const auto sizes = directory.numbers(isTiled ? ExifTileByteCounts : ExifStripByteCounts, file.size());
    for (size_t i = 0; i < std::min(starts.size(), sizes.size()); ++i)
        if (!isInside(starts[i], sizes[i]))
            return tvkReadError;

    for (const auto& field : blockFields) {
        const std::vector<unsigned char> data = directory.data(field.tag);
        (page->blocks.*field.block).assign(data.begin(), data.end());
    }
    return tvkOk;
}

void appendNumber(std::string* file, ExifOrder order, int size, size_t number)
{
    unsigned char bytes[4];
    order.put(bytes, size, uint32_t(number));
    file->append(bytes, bytes + size);
}

// Values and directories begin at even offsets. Returns the offset of what is appended next.
uint32_t alignEnd(std::string* file)
{
    file->append(file->size() % 2, '\0');
    return uint32_t(file->size());
}

void setField(FirstPage* page, uint16_t tag, uint16_t type, const std::string& value, std::string* file)
{
    std::vector<TiffField>& fields = page->fields;
    fields.erase(std::remove_if(fields.begin(), fields.end(), [=](auto& old) { return old.tag == tag; }),
                 fields.end());
    if (value.empty())
        return;
    TiffField field = {tag, type, uint32_t(value.size()), {}};
    if (value.size() <= sizeof field.value) {
        std::copy(value.begin(), value.end(), field.value);
    } else {
        page->order.put(field.value, sizeof field.value, alignEnd(file));
        *file += value;
    }
    fields.insert(std::find_if(fields.begin(), fields.end(), [=](auto& old) { return old.tag > tag; }),
                  field);
}

void appendDirectory(const FirstPage& page, std::string* file)
{
    const uint32_t place = alignEnd(file);
    page.order.put(reinterpret_cast<unsigned char*>(file->data()) + firstDirectoryLink, linkSize, place);
    appendNumber(file, page.order, countSize, page.fields.size());
    for (const TiffField& field : page.fields) {
        appendNumber(file, page.order, sizeof field.tag, field.tag);
        appendNumber(file, page.order, sizeof field.type, field.type);
        appendNumber(file, page.order, sizeof field.count, field.count);
        file->append(std::begin(field.value), std::end(field.value));
    }
    *file += page.nextLink;
}

}  // namespace

short tvkTIFFGetBlocks(const char* path, tvkTiffBlocks* blocks)
{
    return tvkCatch([&]() -> short {
        std::string content;
        if (const short failure = tvkReadWholeFile(path, &content))
            return failure;
        FirstPage page;
        const short result = readFirstPage(content, &page);
        *blocks = page.blocks;
        return result;
    });
}

short tvkTIFFEditBlocks(const char* path, const std::function<void(tvkTiffBlocks&)>& change)
{
    return tvkEditFile(path, path, [&](const std::string& content, std::string* changed) -> short {
        FirstPage page;
        if (const short failure = readFirstPage(content, &page))
            return failure;
        tvkTiffBlocks blocks = page.blocks;
        change(blocks);
        *changed = content;
        bool isNew = false;
        for (const auto& field : blockFields) {
            if (blocks.*field.block == page.blocks.*field.block)
                continue;
            setField(&page, field.tag, field.type, blocks.*field.block, changed);
            isNew = true;
        }
        if (isNew)
            appendDirectory(page, changed);
        return changed->size() > UINT32_MAX || page.fields.size() > UINT16_MAX ? tvkDeclined : tvkOk;
    });
}
