// Atomic output files. A writer creates the file under its final name in a private folder beside the target,
// and only a complete output is moved into place. A failure, a full disk or a crash before that leaves the
// old file intact. The leftovers of a killed process are removed by a later output to the same folder, after
// an hour at the earliest.
#pragma once

#include <string>
#include <vector>

#include "libtvk/core/io/outputplace.h"

// Result code: another file already has the name. Runs report skipped outputs with it.
const short outputExists = -513;

class SafeFile {
public:
    enum IfExists {
        Replace,
        Keep,  // an existing file is kept, and commit returns outputExists
    };

    SafeFile() = default;
    ~SafeFile();
    SafeFile(const SafeFile&) = delete;
    SafeFile& operator=(const SafeFile&) = delete;

    // Starts an output, discarding an uncommitted previous one. Returns false if the target is not a regular
    // file, is write-protected, or its folder is not writable; a writer then returns tvkCannotCreate.
    bool begin(const std::string& target);
    short refusal() const { return m_refusal; }  // why begin has returned false

    // The temporary path to write to and to set file times on. Empty if nothing can be written.
    std::string path() const;

    // The names of all files that the writer has created so far; the target's may not be among them.
    std::vector<std::string> names() const;

    // Declares that a file with the output's name and this extension would be read as a part of the output.
    // Unless the writer creates one, a replacing commit removes that file, and any other commit treats the
    // name as taken.
    void claimSideFile(const std::string& extension) { m_sideExtensions.push_back(extension); }

    // Discards the output; a later commit has nothing to move.
    void discard();

    // Moves the output into place, together with its side files. A replaced file's permissions are kept, and
    // links to it lead to the new one. Pass toDisk if the source is going to be deleted: the output is then
    // synced and survives a power cut. An output that replaces a file is always synced.
    // Any result other than tvkOk means that the target is unchanged, unless the disk fails in the last
    // moment (tvkWriteError). After outputExists the output can still be renamed and committed again.
    short commit(IfExists ifExists = Replace, bool toDisk = false);

    // The file that a commit replaces. No link leads there.
    std::string replacedFile() const;

    // For a caller that moves that file away before the commit: copies its permissions to the
    // output and syncs it. Returns false if that write fails.
    bool prepareToReplace();

    // Gives the output, and its side files, another name in the same folder. Returns false if that is not
    // possible.
    bool rename(const std::string& target);

private:
    bool makeFolder();

    OutputPlace m_place;
    std::string m_folder;  // the private one, empty for none
    int m_lock = -1;       // file descriptor that locks that folder
    std::vector<std::string> m_sideExtensions;
    bool m_isPending = false;
    short m_refusal = 0;
};

// Waits until files that were moved into or out of this folder are on the disk under their new names. Memory
// cards and the like learn a moved file's size and place much later, and would lose it when they are pulled
// out. Costs nothing on disks with a journal, which have the file under one of its names at any time.
bool settleMoves(const std::string& folder);
