// A TIFF file is a chain of directories, one per page. In files of LSM microscopes, the previews in the chain
// are skipped, and each channel of a picture counts as a page. Elsewhere, thumbnails and masks that follow
// their picture are no pages.
#include <algorithm>
#include <set>

#include "libtvk/formats/tiff/state.h"

namespace {

const int mostFields = 20000;

class Chain {
public:
    Chain(_tvk_iostream_* stream, bool bigEndian) : m_stream(stream), m_order{bigEndian} {}

    // Moves to the directory. False at the end of the chain, and when a damaged file's chain loops or covers
    // the same bytes again and again.
    bool moveTo(uint32_t place)
    {
        if (place == 0 || !m_seen.insert(place).second)
            return false;
        if (!read(place, 2, &m_fields)) {
            const int64_t farthest = 16;  // times the size; some writers leave the last place unset
            m_isCut = place / farthest < m_stream->Size;
            return false;
        }
        if (m_fields > mostFields)
            return false;
        m_size += 12 * int64_t(m_fields);
        if (m_size > m_stream->Size)
            return false;
        m_place = place;
        return true;
    }
    uint32_t next()
    {
        uint32_t place = 0;
        return read(int64_t(m_place) + 2 + 12 * int64_t(m_fields), 4, &place) ? place : 0;
    }
    uint32_t place() const { return m_place; }
    // Whether it has ended at a directory that lies beyond the end of the file.
    bool isCut() const { return m_isCut; }
    // Whether the directory says what kind of picture it is. The fields are sorted.
    bool namesKind()
    {
        const int oldSubfileType = 255;
        uint32_t tag = 0;
        return m_fields > 0 && read(int64_t(m_place) + 2, 2, &tag) && tag <= oldSubfileType;
    }

private:
    bool read(int64_t place, int size, uint32_t* value)
    {
        unsigned char bytes[4];
        if (fseeko(m_stream->File, place, SEEK_SET) ||
            fread(bytes, 1, size_t(size), m_stream->File) != size_t(size))
            return false;
        *value = m_order.get(bytes, size);
        return true;
    }

    _tvk_iostream_* m_stream;
    ExifOrder m_order;
    std::set<uint32_t> m_seen;
    uint32_t m_place = 0, m_fields = 0;
    int64_t m_size = 0;  // of all directories so far
    bool m_isCut = false;
};

// The number of channels in an LSM file; 0 for other files.
int countChannels(const TiffDirectory& directory)
{
    const std::vector<unsigned char> facts = directory.data(TiffLsmInformation);
    const uint32_t most = 0xFFFF;
    return facts.size() < 24 ? 0 : int(std::min(ExifOrder{directory.bigEndian()}.get(&facts[20], 4), most));
}

// Some programs call every page a copy.
bool isCopyOf(_tvk_iostream_* stream, const TiffDirectory& directory, uint32_t otherPage)
{
    TiffDirectory other(stream, directory.bigEndian());
    return !other.read(otherPage) && tvkIsTiffCopy(directory, other) && !tvkIsTiffCopy(other, other) &&
           directory.number(TiffImageWidth, 0) <= other.number(TiffImageWidth, 0);
}

}  // namespace

short tvkFindTiffPage(_tvk_iostream_* stream, _ld_fileio* context, bool bigEndian, uint32_t firstDirectory,
                      TiffPage* page)
{
    Chain chain(stream, bigEndian);
    TiffDirectory directory(stream, bigEndian);
    if (!chain.moveTo(firstDirectory) || directory.read(firstDirectory))
        return tvkReadError;
    *page = {firstDirectory, -1};
    const int channels = countChannels(directory);
    const int wanted = context->Params.ImageWanted;
    int pages = 0;
    uint32_t lastPage = 0;
    do {
        const bool preview = chain.namesKind() && !directory.read(chain.place()) &&
                             (channels ? directory.number(TiffNewSubfileType, 0) != 0
                                       : lastPage && isCopyOf(stream, directory, lastPage));
        const int added = preview ? 0 : channels ? channels : 1;
        lastPage = preview ? lastPage : chain.place();
        if (wanted >= pages && wanted < pages + added)
            *page = {chain.place(), channels ? wanted - pages : -1};
        pages += added;
    } while (chain.moveTo(chain.next()));
    context->NumberOfImages = pages;
    if (wanted < 0 || wanted >= pages) {
        context->Params.ImageWanted = 0;
        *page = {firstDirectory, channels ? 0 : -1};
    }
    page->isBeforeCut = chain.isCut();
    return tvkOk;
}
