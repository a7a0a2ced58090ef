/*
 * Reads the headers of an archive through libarchive, whose functions are looked up at run time,
 * so that the program also starts without it. ListArchiveItems() opens an ArchiveReader and steps
 * through it with next(); each entry's path is cleaned by pathOf(), tested by liesIn() and turned
 * into an ItemData. All readers share the one function table that library() returns. An entry
 * belongs to the reader's handle and is reused for the next header, so its data must be copied
 * before the next step.
 */
#include "app/filelist/items/archivereader.h"

#include <QFile>
#include <QLibrary>
#include <ctime>

#include "app/meta/path.h"

namespace {

struct archive;
struct archive_entry;

// The functions of the library that are used here. Debian has it under its versioned soname only.
class ArchiveLibrary {
public:
    ArchiveLibrary() : m_library("archive", 13)
    {
        resolve(create, "archive_read_new");
        resolve(allFilters, "archive_read_support_filter_all");
        resolve(allFormats, "archive_read_support_format_all");
        resolve(open, "archive_read_open_filename");
        resolve(nextHeader, "archive_read_next_header");
        resolve(release, "archive_read_free");
        resolve(name, "archive_entry_pathname");
        resolve(utf8Name, "archive_entry_pathname_utf8");
        resolve(size, "archive_entry_size");
        resolve(modified, "archive_entry_mtime");
        resolve(changed, "archive_entry_ctime");
        resolve(type, "archive_entry_filetype");
    }

    bool isComplete() const { return m_isComplete; }

    // These signatures must match the C functions of the library exactly, since the cast in
    // resolve() hides any difference from the compiler.
    archive* (*create)();
    int (*allFilters)(archive*);
    int (*allFormats)(archive*);
    int (*open)(archive*, const char* path, size_t blockSize);
    int (*nextHeader)(archive*, archive_entry**);
    int (*release)(archive*);
    const char* (*name)(archive_entry*);
    const char* (*utf8Name)(archive_entry*);
    int64_t (*size)(archive_entry*);
    time_t (*modified)(archive_entry*);
    time_t (*changed)(archive_entry*);
    mode_t (*type)(archive_entry*);

private:
    template <class Function>
    void resolve(Function& function, const char* symbol)
    {
        function = reinterpret_cast<Function>(m_library.resolve(symbol));
        // One function that is not found makes the whole table unusable, so a single test of
        // isComplete() covers every pointer.
        m_isComplete &= function != nullptr;
    }

    QLibrary m_library;
    bool m_isComplete = true;
};

const ArchiveLibrary& library()
{
    // Loaded at the first call, once, even if several threads ask together. A failure is
    // remembered too: a library installed later is found after a restart.
    static const ArchiveLibrary library;
    return library;
}

class ArchiveReader {
public:
    explicit ArchiveReader(const QString& path)
    {
        const size_t blockSize = 10240;
        if (!library().isComplete())
            return;
        m_handle = library().create();
        library().allFilters(m_handle);
        library().allFormats(m_handle);
        // A result other than 0 means failure. The handle is then null, as it is without the
        // library, and next() ends the list at once.
        if (library().open(m_handle, QFile::encodeName(path), blockSize))
            close();
    }
    ~ArchiveReader() { close(); }
    // Two copies would release the same handle twice.
    ArchiveReader(const ArchiveReader&) = delete;
    ArchiveReader& operator=(const ArchiveReader&) = delete;

    // Null at the end, and where the archive is damaged.
    archive_entry* next()
    {
        const int warning = -20;  // a name in an unknown code page, for instance
        archive_entry* entry = nullptr;
        // Without a handle the 1 stands for the end, being neither 0 nor the warning.
        const int result = m_handle ? library().nextHeader(m_handle, &entry) : 1;
        return result == 0 || result == warning ? entry : nullptr;
    }

private:
    void close()
    {
        if (m_handle)
            library().release(m_handle);
        m_handle = nullptr;
    }

    archive* m_handle = nullptr;
};

QString pathOf(archive_entry* entry)
{
    const char* const utf8 = library().utf8Name(entry);
    QString path = utf8 ? QString::fromUtf8(utf8) : QFile::decodeName(library().name(entry));
    // Folders are stored with a "/" at the end, which would leave them without a name. It goes
    // before the test for ".", so "./" ends up empty and "./a/b/" becomes "a/b".
    if (path.endsWith('/'))
        path.chop(1);
    // Archives created from "." prefix their paths with "./"; "." itself is skipped.
    return path == "." ? QString() : path.startsWith("./") ? path.mid(2) : path;
}

// Some programs store paths with backslashes.
bool liesIn(const QString& folder, QString path)
{
    // The path is a copy, so the item keeps its backslashes; they are replaced for the comparison
    // only.
    const QString parent = PathParts(path.replace('\\', '/')).folder;
    return folder.isEmpty() || parent == folder || (folder == "/" && parent.isEmpty());
}

QDateTime dateOf(time_t seconds)
{
    return QDateTime::fromSecsSinceEpoch(seconds);
}

}  // namespace

void ListArchiveItems(const QString& archivePath, const QString& folder,
                      const std::function<void(FoundFile)>& take, const std::function<bool()>& isStopped)
{
    const mode_t folderType = 0040000;
    ArchiveReader reader(archivePath);
    while (archive_entry* const entry = reader.next()) {
        if (isStopped())
            return;
        const QString path = pathOf(entry);
        if (path.isEmpty() || !liesIn(folder, path))
            continue;
        const bool isFolder = library().type(entry) == folderType;
        // The change date comes before the modification date; both have the same type, so the
        // compiler would not notice a swap.
        const ArchiveEntry facts = {archivePath,
                                    path,
                                    library().size(entry),
                                    dateOf(library().changed(entry)),
                                    dateOf(library().modified(entry)),
                                    isFolder};
        take(std::make_unique<ItemData>(std::make_unique<ItemArchiveInfo>(facts)));
    }
}
