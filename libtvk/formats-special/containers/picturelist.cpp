/*
 * Searches bytes for picture signatures, counts what it finds and decodes the picture that the
 * caller asked for. Places enter through add, directly or by way of addAll, and read must come
 * last, because it reports the count and uses the remembered place.
 */
#include "libtvk/formats-special/containers/picturelist.h"

#include "libtvk/formats-special/shared/pictures.h"

std::optional<PicturePlace> findPicture(ByteReader& in, StartPatterns patterns)
{
    const std::string_view rest(reinterpret_cast<const char*>(in.data()), in.left());
    for (size_t i = 0; i < rest.size(); ++i)
        for (const StartPattern& pattern : patterns)
            if (rest[i] == pattern.bytes[0] && rest.substr(i, pattern.bytes.size()) == pattern.bytes) {
                // A JFIF name found at byte 30 with a distance of 6 gives the offset 24. A name
                // nearer to the start than its distance gives a negative one.
                const int64_t offset = int64_t(in.position() + i) - int64_t(pattern.distance);
                in.skip(i + 1);
                return PicturePlace{pattern.codec, offset};
            }
    return {};
}

void PictureList::add(PicturePlace place)
{
    // The number is compared before the count grows, so the first picture added has the number 0.
    if (m_count++ == wantedPicture(m_context))
        m_wanted = place;
}

void PictureList::addAll(ByteReader& in, StartPatterns patterns)
{
    for (std::optional<PicturePlace> place; !isEnough() && (place = findPicture(in, patterns));)
        add(*place);
}

short PictureList::read(_tvk_iostream_* stream, const char* description, const char* reason) const
{
    if (!m_wanted)
        return reason ? tvkDecline(m_context, reason) : short(tvkNotRecognised);
    m_context->NumberOfImages = int(m_count);
    m_context->Params.ImageWanted = int(wantedPicture(m_context));
    const short result = readEmbedded(stream, m_context, m_wanted->codec, m_wanted->offset, description);
    m_context->NumberOfImages = int(m_count);  // not the frame count of a single animated picture
    return result;
}
