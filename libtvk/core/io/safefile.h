// Output files that never harm what was there before. A writer works on a file of the final name in a private
// folder beside the target, and only a complete output takes its place, in one step. Whatever happens earlier
// (a failure, a full disk, a crash) leaves the old file whole. What a killed program leaves behind goes with
// the next output there, an hour later at the earliest.
#pragma once

#include <string>
#include <vector>

// Another file has taken the name: the runs' result for outputs that are skipped for it.
const short outputExists = -513;

class SafeFile {
public:
    enum IfExists {
        Replace,
        Keep,  // the file that has the name stays, and commit answers outputExists
    };

    SafeFile() = default;
    ~SafeFile();
    SafeFile(const SafeFile&) = delete;
    SafeFile& operator=(const SafeFile&) = delete;

    // Starts an output. What the last one left without a commit is gone. False when the target is no ordinary
    // file, is protected, or its folder takes no files; a writer then answers tvkCannotCreate.
    bool begin(const std::string& target);

    // Where to write, and what to give its dates before the commit. Empty when nothing can be written.
    std::string path() const;

    // The names of all that the writer has made so far. The target's need not be among them.
    std::vector<std::string> names() const;

    // A file beside the output with this extension instead would be read as a part of it. Unless the output
    // brings its own, a commit that may replace removes that file, and any other finds the name taken.
    void claimSideFile(const std::string& extension) { m_sideExtensions.push_back(extension); }

    // Gives the output up: a commit then has nothing to move.
    void discard();

    // Moves the output into place, with the files that its writer put beside it. A replaced file's
    // permissions stay, and links to it lead to the new one. Ask for toDisk when the picture's source is
    // going to be deleted: the output then outlasts a power cut. So does always one that replaces a file.
    // Any result but tvkOk means that the target is as it was. After outputExists the output can still be
    // renamed and committed again.
    short commit(IfExists ifExists = Replace, bool toDisk = false);

    // For a caller that moves the target away before the commit: the output gets the target's permissions
    // and is on the disk. False when it could not be written there.
    bool prepareToReplace();

    // Gives the output another name in the same folder; the files beside it follow. False when it cannot have
    // it.
    bool rename(const std::string& target);

private:
    bool makeFolder(const std::string& besideFile);

    std::string m_folder;  // the private one, empty for none
    int m_lock = -1;       // on it
    std::string m_name;    // of the target, without links
    std::vector<std::string> m_sideExtensions;
    bool m_isPending = false;
};
