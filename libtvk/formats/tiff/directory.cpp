/*
 * Reads one TIFF directory into memory and fetches the values of its fields on demand. A call of
 * read() replaces the whole list; lookups then take the first field with the tag. Values of up to
 * four bytes lie in the entry itself, while longer ones are read from the file, which moves its
 * position. A missing, unsuitable or unreadable value comes back as empty, 0 or the caller's
 * default.
 */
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
    m_fields.clear();
    unsigned char count[2];
    if (fseeko(m_stream->File, place, SEEK_SET) ||
        fread(count, 1, sizeof count, m_stream->File) != sizeof count)
        return tvkReadError;
    ByteReader entries(m_stream, m_order.get(count, 2) * fieldSize);
    bool sound = entries.size() == m_order.get(count, 2) * fieldSize;
    // If the file ends inside the directory, the complete entries are still kept and can be looked
    // up, although the result is an error.
    m_fields.resize(entries.size() / fieldSize);
    for (TiffField& field : m_fields) {
        const unsigned char* const entry = entries.take(fieldSize);
        field.tag = uint16_t(m_order.get(entry, 2));
        field.type = uint16_t(m_order.get(entry + 2, 2));
        field.count = m_order.get(entry + 4, 4);
        std::copy(entry + 8, entry + fieldSize, field.value);
        // A value beyond the end of the file counts as absent, not as damage.
        if (field.count >= uint64_t(m_stream->Size) && m_order.get(field.value, 4) <= m_stream->Size)
            sound = false;
    }
    return sound ? tvkOk : tvkReadError;
}

const TiffField* TiffDirectory::find(int tag) const
{
    for (const TiffField& field : m_fields)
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
    // The count is limited before anything is fetched, so a huge count in the file costs no more
    // than the caller asked for.
    const std::vector<unsigned char> bytes = data(*field, std::min<uint64_t>(field->count, most) * width);
    std::vector<uint32_t> values(bytes.size() / width);
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = m_order.get(&bytes[i * width], width);
    return values;
}

double TiffDirectory::ratio(int tag, size_t index) const
{
    const TiffField* const field = find(tag);
    if (!field || field->type != ExifRational || index >= field->count)
        return 0;
    // Reads from the first ratio up to the wanted one: index 1 takes 16 bytes, with its numerator
    // at 8 and its denominator at 12.
    const std::vector<unsigned char> bytes = data(*field, (index + 1) * 8);
    if (bytes.empty())
        return 0;
    const uint32_t above = m_order.get(&bytes[index * 8], 4), below = m_order.get(&bytes[index * 8 + 4], 4);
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
    // The field's full size decides where the value lies, not the part asked for: three shorts
    // take 6 bytes and are stored elsewhere even if only one is wanted. The size must not exceed
    // the field's own.
    if (field.size() <= sizeof field.value)
        return std::vector<unsigned char>(field.value, field.value + size);
    const uint32_t place = m_order.get(field.value, 4);
    // Testing place first keeps the subtraction from wrapping around. Both tests precede the
    // allocation, so it can't be larger than the file.
    if (place > m_stream->Size || size > uint64_t(m_stream->Size) - place)
        return {};
    std::vector<unsigned char> bytes(static_cast<size_t>(size));
    if (fseeko(m_stream->File, place, SEEK_SET) ||
        fread(bytes.data(), 1, bytes.size(), m_stream->File) != bytes.size())
        return {};
    return bytes;
}
