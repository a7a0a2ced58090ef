// The files that the corpora start from.
#include <algorithm>
#include <fstream>

#include "fuzz/targets.h"
#include "fuzz/tifffields.h"
#include "libtvk/api/load.h"
#include "libtvk/core/formattable.h"
#include "libtvk/formats/tiff/tags.h"

namespace fs = std::filesystem;

namespace {

const size_t largestSeed = 128 << 10;
const size_t largestOfExactSize = 2 << 20;  // cut short, they would not be recognised

std::string firstExtension(const _tvk_format& row)
{
    std::string extension(row.Extensions, strcspn(row.Extensions, ","));
    std::replace(extension.begin(), extension.end(), '?', '1');
    return extension;
}

// A seed that has been taken before is not taken again: scripts/fuzz empties those that bring a fault about.
void add(const fs::path& corpus, std::string_view seed)
{
    fs::create_directories(corpus);
    const fs::path file = corpus / std::to_string(std::hash<std::string_view>()(seed));
    if (!fs::exists(file))
        std::ofstream(file) << seed;
}

// Depths that hardly any coding, kind of sample or number of colours goes with.
void addOtherDepths(const fs::path& corpus, std::string seed)
{
    const size_t largest = 4 << 10;
    if (seed.size() > largest)
        return;
    TiffFields fields(reinterpret_cast<uint8_t*>(seed.data()), seed.size());
    for (size_t i = 0; i < fields.count(); ++i)
        for (const uint32_t depth : {0, 1, 4, 12})
            if (fields.tag(i) == TiffBitsPerSample) {
                fields.set(i, depth);
                add(corpus, seed);
            }
}

// Every reader gets a corpus, and with that its turn, even when there is no file for it.
void seedWithSignatures(const fs::path& corpora)
{
    for (const _tvk_format& row : tvkFormats())
        if (row.Load)
            add(corpora / (row.Name + ("." + firstExtension(row))),
                std::string(row.SignatureOffset, '\0') + std::string(row.Signature) + std::string(256, '\1'));
}

void seedWithBlocks(const fs::path& corpora, const _tvk_metadatentry* list)
{
    for (const BlockKind& kind : blockKinds)
        if (const _tvk_metadatentry* const block = tvkMetadataGetConst(list, kind.type))
            add(corpora / (std::string("block.") + kind.extension),
                {reinterpret_cast<const char*>(block->Data), std::min<size_t>(block->Size, largestSeed)});
}

void seedWithFile(const fs::path& corpora, const fs::path& file, int format)
{
    TVK_FILEINFO info;
    if (tvkFileInformation(file.c_str(), format, tvkLoadMetadata, &info) == tvkOk) {
        const _tvk_format& row = *tvkFormatAt(info.Format);
        const size_t largest = row.KnownBy == Evidence::ExactSize ? largestOfExactSize : largestSeed;
        std::string start(std::min<size_t>(fs::file_size(file), largest), '\0');
        std::ifstream(file).read(start.data(), std::streamsize(start.size()));
        const std::string name = row.Name;
        std::string extension = tvkExtensionOf(file.c_str());
        std::transform(extension.begin(), extension.end(), extension.begin(), tolower);
        const fs::path corpus =
            corpora /
            (name + '.' + (tvkHasExtension(row, extension.c_str()) ? extension : firstExtension(row)));
        add(corpus, start);
        addOtherDepths(corpus, start);
        if (name == "jpeg" || name == "mpo" || name == "png" || name == "tiff")
            add(corpora / ("edit." + (name == "mpo" ? "jpg" : firstExtension(row))), start);
        if (name == "svg")
            add(corpora / "outline.svg", start);
        seedWithBlocks(corpora, info.Metadata);
    }
    tvkFileInformationFree(&info);
}

// Also those readers get it that a search would not come to.
void seedWithFile(const fs::path& corpora, const fs::path& file)
{
    seedWithFile(corpora, file, -1);
    for (int format = 0; const _tvk_format* const row = tvkFormatAt(format); ++format)
        if (row->Load && tvkHasExtension(*row, tvkExtensionOf(file.c_str())))
            seedWithFile(corpora, file, format);
}

}  // namespace

void seedCorpora(const fs::path& corpora, const std::vector<std::string>& folders)
{
    seedWithSignatures(corpora);
    for (const std::string& folder : folders)
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder))
            if (entry.is_regular_file())
                seedWithFile(corpora, entry);
}
