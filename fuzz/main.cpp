// The target of libFuzzer; scripts/fuzz builds and runs it. Its inputs are plain files.
//     fuzz-readers --reader=FORMAT.EXTENSION [libFuzzer's options] CORPUS-FOLDER or FILE
//     fuzz-readers --seed CORPORA FOLDER...
#include <sys/time.h>

#include <csignal>
#include <fstream>
#include <functional>

#include "fuzz/targets.h"
#include "libtvk/api/formats.h"
#include "libtvk/api/library.h"
#include "libtvk/core/bitmap/memory.h"
#include "libtvk/formats-outside/svg/outline.h"

namespace fs = std::filesystem;

namespace {

// Of processor time; libFuzzer's own limit goes by the clock, and so takes a busy machine for a hang.
const int longestSeconds = 20;

fs::path picturePath;
std::function<void(std::string_view input, Choices&)> target;

[[noreturn]] void fail(const char* reason)
{
    fprintf(stderr, "%s\n", reason);
    exit(2);
}

void makeFolder(const std::string& extension)
{
    std::string folder = fs::temp_directory_path() / "fuzz.XXXXXX";
    if (!mkdtemp(folder.data()))
        fail("No temporary folder could be made.");
    picturePath = folder + "/picture." + extension;
    atexit([] { fs::remove_all(picturePath.parent_path()); });
    // The input is its own side file.
    for (const char* const side : {"pal", "kpl", "fal", "kcf", "r", "g", "b", "hd", "hdr", "clr", "flt"})
        if (side != extension)
            fs::create_symlink(picturePath, folder + "/picture." + side);
}

// The reader is named too, because one that comes earlier may take all files of its extension.
void chooseTarget(const std::string& name, const std::string& extension)
{
    makeFolder(extension);
    const char* const path = picturePath.c_str();
    if (const int format = tvkFormatGetIndex(name.c_str()); tvkFormatIsReadable(format))
        target = [=](std::string_view, Choices& choices) { tryReader(path, format, choices); };
    if (name == "edit")
        target = [=](std::string_view, Choices& choices) {
            (extension == "png"   ? tryPngEditors
             : extension == "tif" ? tryTiffEditor
                                  : tryJpegEditors)(path, choices);
        };
    if (name == "outline")
        target = [](std::string_view input, Choices&) { tvkOutlineSvg(input); };
    for (const BlockKind& kind : blockKinds)
        if (name == "block" && extension == kind.extension)
            target = [=](std::string_view input, Choices& choices) {
                tryBlock(input, kind.type, path, choices);
            };
    if (!target)
        fail("There is no such reader.");
}

// Large pictures only cost time. What a reader takes beyond the limit is for libFuzzer to report.
int64_t memoryLimitFor(size_t size, Choices& choices)
{
    return choices.oneIn(64) ? 16 << 20 : (1 << 20) + 24 * int64_t(size);
}

void allowSeconds(int seconds)
{
    const itimerval timer = {{}, {seconds, 0}};
    setitimer(ITIMER_PROF, &timer, nullptr);
}

void reportHang(int)
{
    fputs("SUMMARY: the input takes too much processor time\n", stderr);
    abort();
}

}  // namespace

// A small quarantine keeps the memory in use warm, and still holds what one input has released.
extern "C" const char* __asan_default_options()
{
    return "quarantine_size_mb=32:malloc_context_size=8";
}

// Under libheif, dav1d loses a small block with some damaged files.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libdav1d";
}

extern "C" int LLVMFuzzerInitialize(int* count, char*** values)
{
    const std::vector<std::string> arguments(*values, *values + *count);
    tvkSetExeArg(arguments[0].c_str());
    tvkInitLibraryEx(true);
    tvkSetOmpMaxThread(1);
    if (arguments.size() > 2 && arguments[1] == "--seed") {
        seedCorpora(arguments[2], {arguments.begin() + 3, arguments.end()});
        exit(0);
    }
    const std::string option = "--reader=";
    const size_t dot = arguments.size() < 2 ? std::string::npos : arguments[1].find('.');
    if (dot == std::string::npos || arguments[1].rfind(option, 0) != 0)
        fail("The first argument is --reader=FORMAT.EXTENSION or --seed.");
    chooseTarget(arguments[1].substr(option.size(), dot - option.size()), arguments[1].substr(dot + 1));
    signal(SIGPROF, reportHang);
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    const std::string_view input(reinterpret_cast<const char*>(data), size);
    fs::remove(picturePath);  // some file systems write at once to the disk what replaces a file's content
    if (!std::ofstream(picturePath).write(input.data(), std::streamsize(size)).flush())
        fail("The temporary file could not be written.");
    Choices choices(input);
    tvkMemoryLimit = memoryLimitFor(size, choices);
    allowSeconds(longestSeconds);
    target(input, choices);
    allowSeconds(0);
    return 0;
}
