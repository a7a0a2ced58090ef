/*
 * Puts test files in memory, links them into a temporary folder under the names a test asks for,
 * and loads them through the library's public calls. A load copies what the tests compare out of
 * the library's structures before releasing them. The library is initialised before the tests run
 * and closed after them.
 */
#include "tests/special/loading.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "libtvk/api/formats.h"
#include "libtvk/api/library.h"
#include "libtvk/api/load.h"

MemoryFile& Folder::add(const std::string& name, const std::string& content)
{
    // A deque keeps references valid while it grows at its end, so earlier results of add can
    // still be used.
    MemoryFile& file = m_files.emplace_back(content);
    std::filesystem::create_symlink(file.path(), path(name));
    return file;
}

Loaded::Loaded(const std::string& path, int page, int onlyFormat)
{
    TVK_LOAD_PARAMS params;
    tvkDefaultLoadParams(&params);
    params.Flags = tvkLoadDamaged;
    params.ImageWanted = page;
    params.Format = int16_t(onlyFormat);
    TVK_FILEINFO info;
    result = tvkLoad(path.c_str(), &picture, &params, &info);
    formatIndex = info.Format;
    format = result == tvkOk ? tvkFormatGetName(info.Format) : "";
    // Copied into a string, as the information is freed below.
    errorText = info.ErrorText;
    flags = info.PictureFlags & keepingFlags;
    pages = info.NumberOfImages;
    tvkFileInformationFree(&info);
}

Loaded loadedAs(const std::string& name, const std::string& content, int page)
{
    Folder folder;
    folder.add(name, content);
    // The folder goes when this returns; the constructor has read everything by then.
    return Loaded(folder.path(name), page);
}

int main(int count, char** arguments)
{
    tvkSetExeArg(arguments[0]);
    tvkInitLibraryEx(true);
    testing::InitGoogleTest(&count, arguments);
    const int result = RUN_ALL_TESTS();
    tvkExitLibrary();
    return result;
}
