// Formats that an external program converts to one that this library reads.
#include <memory>

#include "libtvk/formats-outside/guetzli.h"
#include "libtvk/formats-outside/shared/host.h"
#include "libtvk/formats/jpeg/data.h"
#include "libtvk/formats/png/data.h"

namespace {

// Gives both readers one signature, so that convert() can take either of them. The wrappers fill
// in the further arguments of the loaders.
typedef short (*ResultReader)(_tvk_iostream_* stream, _ld_fileio* context, const char* formatName);

short readPng(_tvk_iostream_* stream, _ld_fileio* context, const char* formatName)
{
    return LoadPngData(stream, context, formatName);
}

short readJpeg(_tvk_iostream_* stream, _ld_fileio* context, const char* formatName)
{
    return LoadJpegDataEx(stream, context, formatName, 0, -1, -1, 8, false, false, true);
}

// Runs the program, which must write the picture to `resultName` in the folder, and loads that file.
short convert(const Program& program, const std::vector<std::string>& arguments, const ExchangeFolder& folder,
              const char* resultName, ResultReader read, const char* formatName, _ld_fileio* context)
{
    // A stop is the one outcome told apart here. Another failure of the program shows below, when
    // there is no result file to open, and gives tvkReadError.
    if (tvkRunFor(context, program, arguments, folder) == tvkStopped)
        return tvkStopped;
    const OwnedStream result = folder.open(resultName);
    return result ? read(result.get(), context, formatName) : short(tvkReadError);
}

// Takes the program by value, because letRead() must be called on it before the run and the
// callers pass a temporary one. The path that letRead() returns is what the program gets as its
// input.
short convertToPng(Program program, const char* formatName, _tvk_iostream_* stream, _ld_fileio* context)
{
    const ExchangeFolder folder;
    const std::string source = program.letRead(stream);
    return convert(program, {"-o", folder.file("picture.png"), source}, folder, "picture.png", readPng,
                   formatName, context);
}

// Copies from the present position of the stream to its end, in blocks of 64 KiB. If the target
// cannot be created, the loop is skipped and the answer is false.
bool copyTo(const std::string& path, _tvk_iostream_* stream)
{
    OwnedStream copy = tvkCreateFile(path.c_str());
    char block[1 << 16];
    size_t size = 0;
    while (copy && (size = fread(block, 1, sizeof block, stream->File)) > 0)
        fwrite(block, 1, size, copy->File);
    // The copy is closed here and not by its owner, because closing can still fail, and the caller
    // must know that before the program reads the file.
    return copy && tvkStreamClose(copy.release()) == tvkOk;
}

}  // namespace

int InitBpg()
{
    return Program("bpgdec").exists();
}

short LoadBpg(_tvk_iostream_* stream, _ld_fileio* context)
{
    return convertToPng(Program("bpgdec"), "BPG", stream, context);
}

int InitLepton()
{
    return Program("lepton").exists();
}

short LoadLepton(_tvk_iostream_* stream, _ld_fileio* context)
{
    const ExchangeFolder folder;
    Program program("lepton");
    const std::string source = program.letRead(stream);
    // This program takes the source and then the target, with no option before them. The target
    // needs no suffix, as it is opened under the same name and its reader is given.
    return convert(program, {source, folder.file("picture")}, folder, "picture", readJpeg, "Lepton", context);
}

int InitPackJPG()
{
    return Program("packJPG").exists();
}

// The program writes its output next to its input, so it gets a copy.
short LoadPackJPG(_tvk_iostream_* stream, _ld_fileio* context)
{
    const ExchangeFolder folder;
    const std::string copy = folder.file("picture.pjg");
    if (!copyTo(copy, stream))
        return tvkCannotOpen;
    // No argument names the result: the program turns picture.pjg into picture.jpg in the same
    // folder, so both names must keep the same stem.
    return convert(Program("packJPG"), {"-np", copy}, folder, "picture.jpg", readJpeg, "PackJPG", context);
}

extern const FormatRows programFormats = {
    formatRow("bpg", "BPG", "bpg").reads(LoadBpg).needsFile().onlyIf(InitBpg),
    formatRow("lep", "Lepton", "lep").reads(LoadLepton).needsFile().onlyIf(InitLepton),
    formatRow("pjg", "PackJPG", "pjg").reads(LoadPackJPG).needsFile().onlyIf(InitPackJPG),
    formatRow("guetzli", "Guetzli JPEG", "jpg").writes(SaveGuetzli, GuetzliGetFormat).onlyIf(InitGuetzli),
};
