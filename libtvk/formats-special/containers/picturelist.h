// Finds embedded pictures of common formats in an application's file, and selects the wanted one.
#pragma once

#include <initializer_list>
#include <optional>
#include <string_view>

#include "libtvk/formats-special/shared/embedded.h"

// A signature that occurs `distance` bytes after the start of a picture.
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

// Finds the next match from the reader's position on, and moves the reader just past the match's first byte.
std::optional<PicturePlace> findPicture(ByteReader& in, StartPatterns patterns);

// Counts pictures and remembers the wanted one.
class PictureList {
public:
    explicit PictureList(_ld_fileio* context) : m_context(context) {}

    void add(PicturePlace place);
    void addAll(ByteReader& in, StartPatterns patterns);
    // Whether the search can stop: the wanted picture was found, and the caller does not need the total
    // count.
    bool isEnough() const { return m_wanted && m_context->Params.Flags & tvkLoadOnePicture; }

    // If the wanted picture was not found, declines with `reason`, or returns tvkNotRecognised without one.
    short read(_tvk_iostream_* stream, const char* description, const char* reason = nullptr) const;

private:
    _ld_fileio* const m_context;
    size_t m_count = 0;
    std::optional<PicturePlace> m_wanted;
};
