// Decides whether a converted source may be deleted or replaced. No other code makes this decision.
#pragma once

#include <QString>
#include <atomic>

#include "app/platform/fileattribute.h"

class SafeWrite;
struct TVK_BITMAP;
struct TVK_FILEINFO;

// What the outputs so far allow, from best to worst.
enum class SourceFate {
    MayGo,
    // The source has more detail. It may be deleted on request, but is moved to the trash before it is
    // overwritten.
    Finer,
    Replaced,  // by one of its outputs
    // From here on it is never deleted and never replaced.
    HoldsMore,    // skipped pages, only a preview read, the audio of a cover picture, lost colours
    Damaged,      // and only a part could be read
    Unfinished,   // an output or an action failed
    Interrupted,  // the user has stopped the run
};

// The fate of a source whose outputs may be made on several threads. It can only get worse.
class WorstFate {
public:
    operator SourceFate() const { return m_fate; }
    // Returns whether it was better before.
    bool worsen(SourceFate fate)
    {
        SourceFate before = m_fate;
        while (before < fate && !m_fate.compare_exchange_weak(before, fate)) {
        }
        return before < fate;
    }
    bool mustKeepSource() const { return m_fate >= SourceFate::HoldsMore; }

private:
    std::atomic<SourceFate> m_fate{SourceFate::MayGo};
};

// `page` is the information of a loaded page. The run converts pagesConverted pages of the file, into one
// output if isJoined.
SourceFate fateAfterLoading(const QString& path, const TVK_FILEINFO& page, int pagesConverted, bool isJoined);

// `lost` is what TVK::save says that the output of the picture lacks, `held` the kinds of metadata that its
// format can hold.
SourceFate fateAfterSaving(const TVK_BITMAP& picture, uint32_t held, uint32_t lost);

// A source file with its state from before it was read. Copyable, so that the deletion can wait until the
// outputs have been delivered. The functions return a log message if the file is kept, and otherwise an empty
// string.
class SourceFile {
public:
    SourceFile() = default;
    explicit SourceFile(const QString& path);

    const QString& path() const { return m_path; }
    const MyFileAttribute& attributes() const { return m_attributes; }
    // For "Delete original".
    QString remove(bool toTrash) const;
    // To be called before the commit of an output that overwrites this file.
    QString prepareReplacement(SafeWrite& output, bool toTrash) const;

private:
    // False also if somebody has put a link in the way, which leads to a file that was never handed over.
    bool isUnchanged() const;

    QString m_path;
    QString m_place;  // where it was found: no link leads there
    bool m_isLink = false;
    MyFileAttribute m_attributes;
};
