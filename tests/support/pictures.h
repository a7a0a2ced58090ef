// Pictures for tests: written down or filled by chance, compared whole, released by themselves.
#pragma once

#include <cstring>
#include <string>
#include <vector>

#include "libtvk/tvk.h"

// Owns what the bitmap points to: copies are made by tvkCopy and the destructor frees them.
// Assignment is deleted because a plain one would leave two objects freeing the same memory.
class Picture : public TVK_BITMAP {
public:
    // The braces clear the members, so Data is null until something is allocated and an empty
    // picture can be recognised by it.
    Picture() : TVK_BITMAP{} {}
    Picture(int type, int width, int height, int pack = 4) : TVK_BITMAP{}
    {
        tvkAllock(this, type, pack, width, height);
    }
    // Rows of pixel bytes; a one-bit picture has a number for each pixel.
    Picture(int type, const std::vector<std::vector<int>>& rows)
        : Picture(type, int(rows[0].size()) / bytesPerPixel(type), int(rows.size()))
    {
        // The first row has set the width, so no row may be longer. For RGB, {{1, 2, 3, 4, 5, 6}}
        // is one row of two pixels.
        for (int y = 0; y < Height; ++y)
            for (int i = 0; i < int(rows[size_t(y)].size()); ++i)
                if (type == tvkTypeBit)
                    tvkCleanAndSetBitAtBuffer(tvkRow(this, y), i, rows[size_t(y)][size_t(i)]);
                else
                    tvkRow(this, y)[i] = (unsigned char)rows[size_t(y)][size_t(i)];
    }
    // An empty picture is not handed to tvkCopy; its copy is just empty as well.
    Picture(const Picture& other) : TVK_BITMAP{}
    {
        if (other.Data)
            tvkCopy(&other, this, nullptr);
    }
    Picture& operator=(const Picture&) = delete;
    ~Picture() { tvkFree(this); }

    Picture& colours(const std::vector<std::vector<int>>& list)  // red, green, blue and perhaps alpha
    {
        // The map is stored by channel, 256 bytes each: the blue of colour 1 goes to byte 513, and
        // alphas start at 768.
        for (size_t i = 0; i < list.size(); ++i)
            for (size_t plane = 0; plane < list[i].size(); ++plane)
                ColorMap[plane * 256 + i] = (unsigned char)list[i][plane];
        // Decided by the first colour for the whole map, so the list must have one and should not
        // mix colours with and without alpha.
        ColorMap[tvkColorMapHasAlpha] = list[0].size() > 3;
        return used(int(list.size()));
    }
    // Returns the picture itself so that calls can be chained, as colours() and transparent() do.
    // In a grey picture the count is the number of levels.
    Picture& used(int count)
    {
        ColorUsed = int16_t(count);
        return *this;
    }
    Picture& transparent(int index)
    {
        TransparentIndex = int16_t(index);
        return *this;
    }

private:
    // A one-bit type yields 1, so the length of a row in numbers is also its width in pixels.
    static int bytesPerPixel(int type)
    {
        return type & tvkThreeByteTypes ? 3 : type & tvkFourByteTypes ? 4 : 1;
    }
};

// What a change must leave alone has a comment and a metadata entry of its own.
inline void addExtendedData(TVK_BITMAP* picture)
{
    // The two resolutions differ so that swapping them shows.
    picture->Xdpi = 300;
    picture->Ydpi = 200;
    // Five bytes hold the four letters and the closing zero. The old pointer is overwritten, so
    // the picture must not have a comment yet.
    picture->Comment = static_cast<char*>(tvkMemoryAlloc(5));
    memcpy(picture->Comment, "text", 5);
    tvkMetadataSet(tvkMetadataGet(&picture->Metadata, tvkMetaXmp, true), "<x/>", 4);
}

// Counts just the bytes filled completely by pixels. A one-bit row of 47 pixels gives 5, and its
// last seven bits have to be looked at separately.
inline int usedBytes(const TVK_BITMAP& picture)
{
    return picture.Type == tvkTypeBit ? picture.Width / 8 : picture.Width * picture.BytePerPixel;
}

// Pixels in a form that is the same for all types: the bit, or the pixel's bytes.
inline std::string pixelAt(const TVK_BITMAP& picture, int x, int y)
{
    // An RGB pixel reads "255 0 12". Since padding is not included, pictures with different row
    // lengths can be compared.
    const unsigned char* const row = tvkRow(&picture, y);
    if (picture.Type == tvkTypeBit)
        return tvkGetBitAtBuffer(row, x) ? "1" : "0";
    std::string text;
    for (int i = 0; i < picture.BytePerPixel; ++i)
        text += (i ? " " : "") + std::to_string(row[x * picture.BytePerPixel + i]);
    return text;
}

// Uses the stored size, so zero bytes within the data count too. The order of the entries matters.
inline std::string metadataText(const _tvk_metadatentry* list)
{
    std::string text;
    for (; list; list = list->Next)
        text += std::to_string(list->Type) + ":" +
                std::string(reinterpret_cast<const char*>(list->Data), size_t(list->Size)) + " ";
    return text;
}

// Empty when nothing that a user could notice differs.
inline std::string difference(const TVK_BITMAP& is, const TVK_BITMAP& expected)
{
    const auto differ = [](const char* what, const std::string& a, const std::string& b) {
        return std::string(what) + " is " + a + " and not " + b;
    };
    // These come first because the rest relies on them: with type and size equal, the pixel loops
    // can use the bounds of one picture for both.
    const std::pair<const char*, int TVK_BITMAP::*> numbers[] = {{"type", &TVK_BITMAP::Type},
                                                                 {"width", &TVK_BITMAP::Width},
                                                                 {"height", &TVK_BITMAP::Height},
                                                                 {"Xdpi", &TVK_BITMAP::Xdpi},
                                                                 {"Ydpi", &TVK_BITMAP::Ydpi}};
    for (const auto& number : numbers)
        if (is.*number.second != expected.*number.second)
            return differ(number.first, std::to_string(is.*number.second),
                          std::to_string(expected.*number.second));
    if (is.ColorUsed != expected.ColorUsed)
        return differ("ColorUsed", std::to_string(is.ColorUsed), std::to_string(expected.ColorUsed));
    if (is.TransparentIndex != expected.TransparentIndex)
        return differ("TransparentIndex", std::to_string(is.TransparentIndex),
                      std::to_string(expected.TransparentIndex));
    for (int y = 0; y < is.Height; ++y)
        for (int x = 0; x < is.Width; ++x)
            if (pixelAt(is, x, y) != pixelAt(expected, x, y))
                return differ(("pixel " + std::to_string(x) + "," + std::to_string(y)).c_str(),
                              pixelAt(is, x, y), pixelAt(expected, x, y));
    // After this check both have a map or neither has, so the loop below needs to test just one of
    // them.
    if (!is.ColorMap != !expected.ColorMap)
        return "one has a colour map";
    for (int i = 0; is.ColorMap && i < tvkColorMapSize; ++i)
        if (is.ColorMap[i] != expected.ColorMap[i])
            return differ(("colour map byte " + std::to_string(i)).c_str(), std::to_string(is.ColorMap[i]),
                          std::to_string(expected.ColorMap[i]));
    // A missing comment and an empty one count as the same.
    const std::string comment = is.Comment ? is.Comment : "",
                      wanted = expected.Comment ? expected.Comment : "";
    if (comment != wanted)
        return differ("comment", comment, wanted);
    if (metadataText(is.Metadata) != metadataText(expected.Metadata))
        return differ("metadata", metadataText(is.Metadata), metadataText(expected.Metadata));
    return "";
}

// Pictures of every type, filled by chance but always the same.
struct Sample {
    const char* name;
    int type;
    // Zero leaves ColorUsed as tvkAllock has set it and lets pixel bytes take any value.
    int used = 0;  // levels or colours, when not all
    int transparent = -1;

    Picture make(int width, int height) const
    {
        // Odd and even widths are allocated with a different pack.
        Picture picture(type, width, height, width % 2 ? 4 : 1);
        if (used)
            picture.used(used);
        picture.transparent(transparent);
        // The type is the seed, so a sample of a given size has the same content in every run and
        // a failure can be repeated. The order of the calls to next() is part of that: first the
        // map, then the rows.
        uint32_t chance = uint32_t(type);
        const auto next = [&] {
            chance = chance * 1103515245 + 12345;
            // Takes bits 16 to 23, because the low bits of such a generator repeat after a few
            // steps. The overflow in the multiplication is harmless, as unsigned numbers wrap
            // around.
            return int(chance >> 16 & 255);
        };
        // Fills the red, green and blue planes, with zeros for unused colours. With 20 colours,
        // byte 275 is green 19 and gets a value, while byte 276 stays zero.
        for (int i = 0; picture.ColorMap && i < 768; ++i)
            picture.ColorMap[i] = (unsigned char)(i % 256 < picture.ColorUsed ? next() : 0);
        // The remainder keeps indices within the colours in use: with 20 of them, pixels are 0 to
        // 19.
        for (int y = 0; y < height; ++y)
            for (int i = 0; i < picture.BytesPerLine; ++i)  // padding too, which must not matter
                tvkRow(&picture, y)[i] = (unsigned char)(used ? next() % used : next());
        addExtendedData(&picture);
        return picture;
    }
};

// onAllPictures() runs through this table, so a row added here is tried with every operation. Its
// name appears in the failure message.
const Sample samples[] = {
    {"one bit", tvkTypeBit},
    {"grey", tvkTypeGrey},
    {"grey of 16 levels", tvkTypeGrey, 16},
    {"palette", tvkTypePalette, 200},
    {"palette with a transparent colour", tvkTypePalette, 20, 3},
    {"RGB", tvkTypeRgb},
    {"RGBA", tvkTypeRgba},
    {"BGR", tvkTypeBgr},
    {"ABGR", tvkTypeAbgr},
    {"BGRA", tvkTypeBgra},
    {"ARGB", tvkTypeArgb},
};
