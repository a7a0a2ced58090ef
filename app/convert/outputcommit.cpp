#include "app/convert/outputcommit.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

#include "app/convert/convertlistener.h"
#include "app/meta/path.h"

namespace {

// The final paths of an output's side files. Must be called before the commit.
QStringList filesBeside(const QString& leadingFile, const SafeWrite& output)
{
    const std::vector<std::string> names = output.names();
    if (names.size() < 2)
        return {};
    QStringList paths;
    for (const std::string& name : names)
        paths += PathParts(leadingFile).folder + QFile::decodeName(name.c_str());
    paths.removeAll(leadingFile);
    return paths;
}

// Where the file that represents the output goes when its own name leads to this path.
QString leadingFile(const SafeWrite& output, const QString& path)
{
    return QFileInfo::exists(output.path()) ? path : QFileInfo(path).dir().filePath(output.leadingName());
}

}  // namespace

void OutputCommit::commit(const ConvertItem& item, std::unique_ptr<SafeWrite>& output)
{
    ConvertSource& source = *item.source;
    if (item.output.replaces == Replaces::Source && source.pages > item.pageCount) {
        source.replacementName = item.output;
        source.replacement = std::move(output);
        output = std::make_unique<SafeWrite>();
        return;
    }
    commitOutput(source, item.output, *output);
}

void OutputCommit::finishSource(ConvertSource& source, bool isStopped)
{
    if (source.replacement && (!source.fate.mustKeepSource() || !isStopped))
        commitOutput(source, source.replacementName, *source.replacement);
    source.replacement.reset();
    if (source.fate <= SourceFate::Finer)
        disposeOfSource(source);
}

// Moves a completely written output from its temporary folder to its final name.
void OutputCommit::commitOutput(ConvertSource& source, OutputName name, SafeWrite& output)
{
    const qint64 sourceSize = QFileInfo(source.path).size();
    if (m_job.keepDate)
        source.file.attributes().copyTo(leadingFile(output, output.path()), MyFileAttribute::AllTimes);
    // Without a file of its own name, the existing one stays, and other files must not be replaced.
    if (!QFileInfo::exists(output.path()))
        name.replaces = Replaces::Nothing;
    if (name.replaces == Replaces::Source)
        makeWay(source, name, output);
    QStringList sideFiles;
    if (const short result = moveIntoPlace(name, output, sideFiles)) {
        source.fate.worsen(SourceFate::Unfinished);
        m_listener.notWritten(source, name.path, result);
        return;
    }
    m_plan.addWritten(name.path);
    if (name.replaces == Replaces::Source)
        source.fate.worsen(SourceFate::Replaced);
    m_listener.written(source, name, sourceSize, sideFiles);
}

// Has the source go whose name the output takes, or finds the output another name.
void OutputCommit::makeWay(ConvertSource& source, OutputName& name, SafeWrite& output)
{
    // "Delete original" means the trash also for an original whose name the output takes.
    const bool toTrash = m_job.useRecycleBin && (source.fate == SourceFate::Finer || m_job.deleteSource);
    if (!prepareReplacement(source, output, toTrash)) {
        moveToFreeName(name, output);
    } else if (toTrash) {
        name.replaces = Replaces::TrashedSource;
        source.fate.worsen(SourceFate::Replaced);
    }
}

// Returns a result code, in the name the path of the file that represents the output, and its other files.
short OutputCommit::moveIntoPlace(OutputName& name, SafeWrite& output, QStringList& sideFiles)
{
    const bool isSourceInTrash = name.replaces == Replaces::TrashedSource;
    const bool toDisk = isSourceInTrash || (m_job.deleteSource && !m_job.defersDeletion);
    QString path;
    short result;
    do {
        const bool overwrites = name.replaces == Replaces::OtherFile || name.replaces == Replaces::Source;
        path = leadingFile(output, name.path);
        sideFiles = filesBeside(path, output);
        result = output.commit(overwrites ? SafeWrite::Replace : SafeWrite::Keep, toDisk);
    } while (result == outputExists && (isSourceInTrash || m_job.overwriteMode != overwriteSkip) &&
             moveToFreeName(name, output));
    name.path = path;
    return result;
}

// Returns false if the source must not be replaced.
bool OutputCommit::prepareReplacement(ConvertSource& source, SafeWrite& output, bool toTrash)
{
    if (source.fate.mustKeepSource())
        return false;
    // Only the named file would go to the trash; its side files (grid data) would be overwritten.
    if (toTrash && output.names().size() > 1)
        return false;
    const QString obstacle = source.file.prepareReplacement(output, toTrash);
    if (!obstacle.isEmpty()) {
        source.fate.worsen(SourceFate::Unfinished);
        m_listener.notDeleted(source, obstacle);
    } else if (toTrash && !m_job.deleteSource) {
        m_listener.log(source,
                       QCoreApplication::translate(
                           "Convert", "The original is finer than its output, and was moved to the trash"));
    }
    return obstacle.isEmpty();
}

bool OutputCommit::moveToFreeName(OutputName& name, SafeWrite& output)
{
    m_plan.rename(name);
    return !name.refusal && output.rename(name.path);
}

// Deletes a fully converted source if the job asks for it.
void OutputCommit::disposeOfSource(const ConvertSource& source)
{
    if (!m_job.deleteSource || m_plan.isListedAgain(source.index))
        return;
    if (m_job.defersDeletion) {
        m_listener.mayBeDeleted(source);
        return;
    }
    const QString obstacle = source.file.remove(m_job.useRecycleBin);
    if (!obstacle.isEmpty())
        m_listener.notDeleted(source, obstacle);
}
