/*
 * Picks the lines that begin with "%" out of a PostScript text and collects the boxes, page count,
 * picture size and hexadecimal blocks they announce. tvkReadPostscriptComments cuts the text into
 * lines and passes them to a CommentReader, which remembers between lines whether it is inside a
 * block or an inserted document. Its finish() must come last, because it discards an unclosed
 * block and moves the results out.
 */
#include "libtvk/formats/postscript/comments.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "libtvk/core/asciitext.h"

namespace {

// The text behind the keyword, or null when the line does not begin with it.
const char* behind(const std::string& line, const char* keyword)
{
    return beginsWith(line, keyword) ? line.c_str() + strlen(keyword) : nullptr;
}

bool readBox(const char* text, PostscriptBox* box)
{
    const double farthest = 1e6;
    PostscriptBox read;
    if (!tvkReadReals(text, {&read.left, &read.bottom, &read.right, &read.top}))
        return false;
    // The negated comparison also refuses NaN, which from_chars accepts when the text says "nan".
    for (const double side : {read.left, read.bottom, read.right, read.top})
        if (!(std::fabs(side) <= farthest))
            return false;
    if (read.width() < 0 || read.height() < 0)
        return false;
    *box = read;
    return true;
}

// Appends the bytes in a comment line: "% ", then two hexadecimal digits per byte.
void addBytes(const std::string& line, std::string* bytes)
{
    // Stops at the first pair that is not hexadecimal and ignores an odd last digit: "% 4A4"
    // yields the single byte 0x4A.
    for (size_t at = 2; at + 1 < line.size(); at += 2) {
        const int high = hexValue(line[at]), low = hexValue(line[at + 1]);
        if (high < 0 || low < 0)
            return;
        *bytes += char(high << 4 | low);
    }
}

bool isLineEnd(char c)
{
    return c == '\n' || c == '\r';
}

class CommentReader {
public:
    explicit CommentReader(bool isEncapsulated) { m_comments.IsEncapsulated = isEncapsulated; }

    void read(const std::string& line)
    {
        // An open block comes before the keywords, so until its end line is met nothing else is
        // interpreted. A stray "%%EndDocument" leaves the count at 0.
        if (m_block)
            readBlock(line);
        else if (behind(line, "%%BeginDocument"))
            ++m_inserted;
        else if (behind(line, "%%EndDocument"))
            m_inserted = std::max(m_inserted - 1, 0);
        else if (m_inserted == 0)  // inserted documents have comments of their own
            readComment(line);
    }

    PostscriptComments finish()
    {
        if (m_block)
            m_block->clear();
        return std::move(m_comments);
    }

private:
    void readBlock(const std::string& line)
    {
        if (behind(line, "%%EndICCProfile") || behind(line, "%EndPhotoshop")) {
            // Lines are added whole, so the last one may have overshot the announced size. A block
            // that came out shorter is kept as it is.
            m_block->resize(std::min(m_block->size(), m_blockSize));
            m_block = nullptr;
        } else if (m_block->size() < m_blockSize) {
            addBytes(line, m_block);
        }
    }

    void begin(std::string* block, size_t size)
    {
        // Points into m_comments, so the reader must not be copied or moved while a block is open.
        m_block = block;
        m_blockSize = size;
        block->clear();
    }

    void readComment(const std::string& line)
    {
        if (const char* box = behind(line, "%%BoundingBox:")) {
            // The first valid box wins, since readBox is not called again after it succeeds.
            // "(atend)" fails to parse, which leaves room for the box at the document's end.
            m_comments.HasBox = m_comments.HasBox || readBox(box, &m_comments.Box);
        } else if (const char* precise = behind(line, "%%HiResBoundingBox:")) {
            m_comments.HasPreciseBox = m_comments.HasPreciseBox || readBox(precise, &m_comments.PreciseBox);
        } else if (const char* pages = behind(line, "%%Pages:")) {
            // Nine characters cannot overflow an int. Without a number, as in "(atend)", Pages
            // keeps its value until a later comment supplies one.
            sscanf(pages, "%9d", &m_comments.Pages);
        } else if (const char* picture = behind(line, "%ImageData:")) {
            sscanf(picture, "%6d %6d", &m_comments.PictureWidth, &m_comments.PictureHeight);
        } else if (behind(line, "%%BeginICCProfile:")) {
            begin(&m_comments.Profile, tvkMaxMetadataSize);
        } else if (const char* size = behind(line, "%BeginPhotoshop:")) {
            // With a size of 0, readBlock adds nothing and only waits for the end line.
            begin(&m_comments.PhotoshopResources, size_t(std::clamp(atoi(size), 0, tvkMaxMetadataSize)));
        }
    }

    PostscriptComments m_comments;
    int m_inserted = 0;
    std::string* m_block = nullptr;  // the block being read, if any
    size_t m_blockSize = 0;
};

}  // namespace

// Values read before a failure have already been stored, which is why readBox parses into a local
// box.
bool tvkReadReals(const char* text, std::initializer_list<double*> values)
{
    const char* const end = text + strlen(text);
    for (double* const value : values) {
        // from_chars does not skip blanks by itself.
        text += strspn(text, " \t");
        const std::from_chars_result read = std::from_chars(text, end, *value);
        if (read.ec != std::errc())
            return false;
        text = read.ptr;
    }
    return true;
}

bool tvkIsEncapsulated(const std::string& firstLine)
{
    int language = 0, version = 0;
    // "%*d" is not counted, so 2 means that both language and version were read; plain
    // "%!PS-Adobe-3.0" gives 1.
    return sscanf(firstLine.c_str(), "%%!PS-Adobe-%d.%*d EPSF-%d", &language, &version) == 2 && version != 0;
}

PostscriptComments tvkReadPostscriptComments(const char* text, size_t size)
{
    const size_t longestLine = 9999;
    const char* const firstEnd = std::find_if(text, text + std::min(size, longestLine), isLineEnd);
    CommentReader reader(tvkIsEncapsulated(std::string(text, firstEnd)));
    const char* const end = text + size;
    for (const char *line = text, *next; line < end; line = next) {
        next = std::find_if(line, end, isLineEnd);
        // In a CR LF pair the LF forms an empty line of its own, which is dropped here.
        if (*line == '%')
            reader.read(std::string(line, std::min(size_t(next - line), longestLine)));
        // Steps over the line end, but not past the end of a text whose last line has none.
        next += next < end;
    }
    return reader.finish();
}
