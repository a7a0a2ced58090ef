// What JPEG 2000 files hold beside their picture: further pictures, and where on Earth it lies.
#include "libtvk/formats-outside/jpeg2000/jpeg2000.h"
#include "libtvk/formats-outside/shared/boxes.h"

using namespace std::string_view_literals;

namespace {

// A whole picture ends with a mark, and may have padding behind it.
uint32_t unwrittenEnd(FileBytes& file, int64_t start, int64_t end)
{
    const uint32_t found = tvkUnwrittenEnd(file, end);
    return found && file.find("\xFF\xD9", start, end - start) < 0 ? found : 0;
}

}  // namespace

uint32_t jp2kBeside(FileBytes& file)
{
    const std::string_view places[] = {"\xB1\x4B\xF8\xBD\x08\x3D"sv, "\x96\xA9\xF1\xF1\xDC\x98"sv};
    if (!file.has(4, "jP"))
        return tvkArchiveBeside(file) | unwrittenEnd(file, 0, file.size());  // without boxes
    int pictures = 0;
    return tvkBesideInBoxes(file, "jP   ftyp jp2h jp2i xml  free rreq res  colr uinf", [&](const Box& box) {
        if (box.type == be32Of("jp2c"))
            return (++pictures > 1 ? besideMore : 0) | unwrittenEnd(file, box.start, box.end);
        if (box.type != be32Of("uuid"))
            return tvkUnknownBox(box);
        const bool isPlace = file.has(box.start, places[0]) || file.has(box.start, places[1]);
        return isPlace ? besideMore : 0;
    });
}
