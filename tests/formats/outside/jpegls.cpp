/*
 * Lists small JPEG-LS files as literal bytes, together with the pixels that reading them must
 * give. The list of pictures to save stays empty, so these rows are about reading alone. They vary
 * the order of the components, the depth and the presence of alpha. The results have 8 bits
 * whatever the file's depth, which is why the file of 12 bits expects the same four colours as
 * those of 8.
 */
#include "tests/formats/cases.h"

namespace {

const Colour red = {255, 0, 0, 255}, green = {0, 255, 0, 255}, blue = {0, 0, 255, 255},
             other = {10, 20, 30, 255};

// Grey pixels are compared as colours too: three equal components, and opaque.
Colour grey(int level)
{
    return {level, level, level, 255};
}

// Fills in what the rows share: the format and a size of 2 by 2. So pixels needs four entries, the
// upper row first, from left to right.
ReaderCase reader(const char* what, const std::string& file, int type, const std::vector<Colour>& pixels)
{
    return {"jls", what, file, type, 2, 2, pixels};
}

// Made with CharLS's encoder.
const CaseRows rows(
    {},
    {
        reader(
            "colours, one component after the other",
            bytes(
                "\377\330\377\367\0\21\10\0\2\0\2\3\1\21\0\2\21\0\3\21\0\377\332\0\10\1\1\0\0\0\0\113\103\200"
                "\377\332\0\10\1\2\0\0\0\0\244\0\60\377\332\0\10\1\3\0\0\0\0\320\0\5\377\331"),
            tvkTypeRgb, {red, green, blue, other}),
        reader(
            "colours, line by line",
            bytes(
                "\377\330\377\367\0\21\10\0\2\0\2\3\1\21\0\2\21\0\3\21\0\377\332\0\14\3\1\0\2\0\3\0\0\1\0\113"
                "\116\207\200\6\100\0\50\377\331"),
            tvkTypeRgb, {red, green, blue, other}),
        reader(
            "colours of 12 bits",
            bytes(
                "\377\330\377\367\0\21\14\0\2\0\2\3\1\21\0\2\21\0\3\21\0\377\332\0\10\1\1\0\0\0\0\136\277\174"
                "\77\200\377\332\0\10\1\2\0\0\0\0\257\100\0\60\0\377\332\0\10\1\3\0\0\0\0\327\200\0\137\377"
                "\331"),
            tvkTypeRgb, {red, green, blue, other}),
        reader("colours with alpha",
               bytes("\377\330\377\367\0\24\10\0\2\0\2\4\1\21\0\2\21\0\3\21\0\4\21\0\377\332\0\16\4\1\0\2\0\3"
                     "\0\4\0"
                     "\0\2\0\131\166\300\0\0\34\213\72\34\0\337\160\377\331"),
               tvkTypeRgba, {red, {0, 255, 0, 100}, {0, 0, 255, 0}, other}),
        reader("grey of 16 bits",
               bytes("\377\330\377\367\0\13\20\0\2\0\2\1\1\21\0\377\370\0\15\1\377\377\0\22\0\103\1\24\0\100"
                     "\377\332"
                     "\0\10\1\1\0\0\0\0\137\353\377\77\341\377\140\377\331"),
               tvkTypeGrey, {grey(255), grey(0), grey(0), grey(10)}),
        reader("grey of 4 bits",
               bytes("\377\330\377\367\0\13\4\0\2\0\2\1\1\21\0\377\332\0\10\1\1\0\0\0\0\137\0\377\331"),
               tvkTypeGrey, {grey(255), grey(0), grey(0), grey(0)}),
    });

}  // namespace
