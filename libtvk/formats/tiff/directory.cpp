#include "libtvk/formats/tiff/directory.h"

#include <algorithm>

namespace {

const size_t fieldSize = 12;

bool isWholeNumber(int type)
{
    return type == ExifByte || type == ExifShort || type == ExifLong || type == ExifSignedShort ||
           type == ExifSignedLong || type == ExifDirectoryOffset;
}

}  // namespace

short TiffDirectory::read(uint32_t place)
{
    fields_.clear();
    unsigned char count[2];
    if (fseeko(stream_->File, place, SEEK_SET) ||
        fread(count, 1, sizeof count, stream_->File) != sizeof count)
        return tvkReadError;
    ByteReader entries(stream_, order_.get(count, 2) * fieldSize);
    bool sound = entries.size() == order_.get(count, 2) * fieldSize;
    fields_.resize(entries.size() / fieldSize);
    for (TiffField& field : fields_) {
        const unsigned char* const entry = entries.take(fieldSize);
        field.tag = uint16_t(order_.get(entry, 2));
        field.type = uint16_t(order_.get(entry + 2, 2));
        field.count = order_.get(entry + 4, 4);
        std::copy(entry + 8, entry + fieldSize, field.value);
        // A value behind the file's end is merely absent.
        if (field.count >= uint64_t(stream_->Size) && order_.get(field.value, 4) <= stream_->Size)
            sound = false;
    }
    return sound ? tvkOk : tvkReadError;
}

const TiffField* TiffDirectory::find(int tag) const
{
    for (const TiffField& field : fields_)
        if (field.tag == tag)
            return &field;
    return nullptr;
}

uint32_t TiffDirectory::number(int tag, uint32_t otherwise) const
{
    const std::vector<uint32_t> values = numbers(tag, 1);
    return values.empty() ? otherwise : values[0];
}

std::vector<uint32_t> TiffDirectory::numbers(int tag, size_t most) const
{
    const TiffField* const field = find(tag);
    if (!field || !isWholeNumber(field->type))
        return {};
    const int width = exifTypeSize(field->type);
    std::vector<uint32_t> values(std::min<size_t>(field->count, most));
    const std::vector<unsigned char> bytes = data(*field, values.size() * width);
    values.resize(bytes.size() / width);
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = order_.get(&bytes[i * width], width);
    return values;
}

double TiffDirectory::ratio(int tag, size_t index) const
{
    const TiffField* const field = find(tag);
    if (!field || field->type != ExifRational || index >= field->count)
        return 0;
    const std::vector<unsigned char> bytes = data(*field, (index + 1) * 8);
    if (bytes.empty())
        return 0;
    const uint32_t above = order_.get(&bytes[index * 8], 4), below = order_.get(&bytes[index * 8 + 4], 4);
    return below ? double(above) / below : 0;
}

std::vector<unsigned char> TiffDirectory::data(const TiffField& field) const
{
    return data(field, field.size());
}

std::vector<unsigned char> TiffDirectory::data(int tag) const
{
    const TiffField* const field = find(tag);
    return field ? data(*field) : std::vector<unsigned char>();
}

std::vector<unsigned char> TiffDirectory::data(const TiffField& field, uint64_t size) const
{
    if (field.size() <= sizeof field.value)
        return std::vector<unsigned char>(field.value, field.value + size);
    const uint32_t place = order_.get(field.value, 4);
    if (place > stream_->Size || size > uint64_t(stream_->Size) - place)
        return {};
    std::vector<unsigned char> bytes(static_cast<size_t>(size));
    if (fseeko(stream_->File, place, SEEK_SET) ||
        fread(bytes.data(), 1, bytes.size(), stream_->File) != bytes.size())
        return {};
    return bytes;
}
