// The pictures of common formats that the file of an application holds, and the choice among them.
#pragma once

#include <initializer_list>
#include <optional>
#include <string_view>

#include "libtvk/formats-special/shared/embedded.h"

// Bytes that a picture has, so far behind its start.
struct StartPattern {
    std::string_view bytes;
    Codec codec;
    size_t distance = 0;
};
typedef std::initializer_list<StartPattern> StartPatterns;

constexpr StartPattern pngStart = {"\x89PNG", Codec::Png}, gifStart = {"GIF8", Codec::Gif};
constexpr StartPattern jfifName = {"JFIF", Codec::Jpeg, 6}, jpegStart = {"\xFF\xD8\xFF\xE0", Codec::Jpeg};
constexpr StartPattern bmpStart = {"BM", Codec::Bmp};

struct PicturePlace {
    Codec codec;
    int64_t offset;
};

// The first pattern from the reader's position on, which moves past the pattern's first byte.
std::optional<PicturePlace> findPicture(ByteReader& in, StartPatterns patterns);

// Counts pictures and remembers the wanted one.
class PictureList {
public:
    explicit PictureList(_ld_fileio* context) : m_context(context) {}

    void add(PicturePlace place);
    void addAll(ByteReader& in, StartPatterns patterns);
    // The wanted picture is there, and the caller does not ask how many there are.
    bool isEnough() const { return m_wanted && m_context->Params.Flags & tvkLoadOnePicture; }

    // When the wanted one is not there, it declines with the reason, or without one does not recognise the
    // file.
    short read(_tvk_iostream_* stream, const char* description, const char* reason = nullptr) const;

private:
    _ld_fileio* const m_context;
    size_t m_count = 0;
    std::optional<PicturePlace> m_wanted;
};
