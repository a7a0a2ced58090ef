// What lies behind a document. Its layers and channels are the reader's concern.
#include "libtvk/core/beside/beside.h"
#include "libtvk/formats/psd/psd.h"

uint32_t psdBeside(FileBytes& file)
{
    const int64_t headerSize = 26;
    const int packed = 1;
    const bool isLarge = file.u16(4) == 2;
    const int64_t channels = file.u16(12), height = file.u32(14), width = file.u32(18), depth = file.u16(22);
    int64_t at = headerSize;
    for (int i = 0; i < 2; ++i)  // colours and resources
        at += 4 + int64_t(file.u32(at));
    const uint64_t layers = isLarge ? file.u64(at) : file.u32(at);
    at += (isLarge ? 8 : 4) + int64_t(std::min(layers, uint64_t(file.size())));
    const int coding = file.u16(at);
    at += 2;
    if (coding > packed || at >= file.size())
        return tvkArchiveBeside(file);
    int64_t end = at + channels * height * ((width * depth + 7) / 8);
    if (coding == packed) {
        const int64_t entry = isLarge ? 4 : 2,
                      sizesEnd = std::min(at + channels * height * entry, file.size());
        end = sizesEnd;
        for (; at < sizesEnd; at += entry)
            end += isLarge ? file.u32(at) : file.u16(at);
    }
    return tvkArchiveBeside(file) | (tvkBehindPicture(file, end) & besideMore);
}
