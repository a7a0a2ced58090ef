// The target of libFuzzer; scripts/fuzz builds and runs it. Its inputs are plain picture files.
//     fuzz-readers --reader=FORMAT.EXTENSION [libFuzzer's options] CORPUS-FOLDER or FILE
//     fuzz-readers --seed CORPORA FOLDER...
#include <algorithm>
#include <filesystem>
#include <fstream>
#include <numeric>

#include "libtvk/api/formats.h"
#include "libtvk/api/library.h"
#include "libtvk/api/load.h"
#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/formattable.h"

namespace fs = std::filesystem;

namespace {

// Larger pictures only cost time. What a reader takes beyond this limit is for libFuzzer to report.
const int64_t memoryLimit = 8 << 20;
const uintmax_t largestSeed = 256 << 10;

int format = -1;
fs::path picturePath;

[[noreturn]] void fail(const char* reason)
{
    fprintf(stderr, "%s\n", reason);
    exit(2);
}

std::string firstExtension(const _tvk_format& row)
{
    std::string extension(row.Extensions, strcspn(row.Extensions, ","));
    std::replace(extension.begin(), extension.end(), '?', '1');
    return extension;
}

fs::path corpusOf(const fs::path& corpora, const _tvk_format& row, const std::string& extension)
{
    const fs::path corpus = corpora / (row.Name + ("." + extension));
    fs::create_directories(corpus);
    return corpus;
}

// Every reader gets a corpus, and with that its turn, even when there is no file for it.
void seedWithSignatures(const fs::path& corpora)
{
    for (const _tvk_format& row : tvkFormats())
        if (row.Load)
            std::ofstream(corpusOf(corpora, row, firstExtension(row)) / "signature")
                << std::string(row.SignatureOffset, '\0') << row.Signature << std::string(256, '\1');
}

void seedWithFile(const fs::path& corpora, const fs::path& file)
{
    TVK_FILEINFO info;
    if (tvkFileInformation(file.c_str(), -1, 0, &info) == tvkOk) {
        const _tvk_format& row = *tvkFormatAt(info.Format);
        const char* const extension = tvkExtensionOf(file.c_str());
        const fs::path corpus =
            corpusOf(corpora, row, tvkHasExtension(row, extension) ? extension : firstExtension(row));
        std::string start(std::min(fs::file_size(file), largestSeed), '\0');
        std::ifstream(file).read(start.data(), std::streamsize(start.size()));
        std::ofstream(corpus / std::to_string(std::hash<std::string>()(start))) << start;
    }
    tvkFileInformationFree(&info);
}

// The reader is named too, because one that comes earlier may take all files of its extension.
void chooseReader(const std::string& reader)
{
    const size_t dot = reader.find('.');
    format = tvkFormatGetIndex(reader.substr(0, dot).c_str());
    if (dot == std::string::npos || !tvkFormatIsReadable(format))
        fail("There is no such reader.");
    std::string folder = fs::temp_directory_path() / "fuzz.XXXXXX";
    if (!mkdtemp(folder.data()))
        fail("No temporary folder could be made.");
    picturePath = folder + "/picture" + reader.substr(dot);
    atexit([] { fs::remove_all(picturePath.parent_path()); });
}

// The options follow from the bytes, so that a file alone repeats what it has brought about.
TVK_LOAD_PARAMS paramsFor(const uint8_t* data, size_t size)
{
    const unsigned choice = std::accumulate(data, data + size, 0u);
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Format = int16_t(format);
    params.Flags = tvkLoadComments | tvkLoadTexts | tvkLoadMetadata | tvkLoadJpegQuality;
    if (choice % 3 != 0)
        params.Flags |= tvkLoadDamaged;
    if (choice % 5 == 0) {
        params.Flags |= tvkLoadReduced;
        params.UseEmbeddedThumbnail = tvkThumbnailUse;
        params.WantedWidth = params.WantedHeight = 8;
    }
    params.CRAWHighResolution = params.IcoIn32bits = choice % 2;
    return params;
}

// Answers the number of pages, or 0.
int load(const TVK_LOAD_PARAMS& params)
{
    TVK_BITMAP bitmap;
    TVK_FILEINFO info;
    const bool loaded = tvkLoad(picturePath.c_str(), &bitmap, &params, &info) == tvkOk;
    if (loaded != (bitmap.Data != nullptr))
        abort();
    const int pages = info.NumberOfImages;
    tvkFree(&bitmap);
    tvkFileInformationFree(&info);
    return pages;
}

}  // namespace

extern "C" int LLVMFuzzerInitialize(int* count, char*** values)
{
    const std::vector<std::string> arguments(*values, *values + *count);
    tvkSetExeArg(arguments[0].c_str());
    tvkInitLibraryEx(true);
    tvkSetOmpMaxThread(1);
    if (arguments.size() > 2 && arguments[1] == "--seed") {
        seedWithSignatures(arguments[2]);
        for (size_t i = 3; i < arguments.size(); ++i)
            for (const fs::directory_entry& entry : fs::recursive_directory_iterator(arguments[i]))
                if (entry.is_regular_file())
                    seedWithFile(arguments[2], entry);
        exit(0);
    }
    const std::string option = "--reader=";
    if (arguments.size() < 2 || arguments[1].rfind(option, 0) != 0)
        fail("The first argument is --reader=FORMAT.EXTENSION or --seed.");
    chooseReader(arguments[1].substr(option.size()));
    tvkMemoryLimit = memoryLimit;
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    fs::remove(
        picturePath);  // some file systems write a file to the disk at once when it replaces its content
    if (!std::ofstream(picturePath).write(reinterpret_cast<const char*>(data), std::streamsize(size)).flush())
        fail("The temporary file could not be written.");
    TVK_LOAD_PARAMS params = paramsFor(data, size);
    params.ImageWanted = load(params) - 1;
    if (params.ImageWanted > 0)
        load(params);
    TVK_FILEINFO info;
    tvkFileInformation(picturePath.c_str(), format, params.Flags, &info);
    tvkFileInformationFree(&info);
    return 0;
}
