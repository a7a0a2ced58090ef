/*
 * Chooses the path of each output, and whether it may replace what is there. The constructor
 * records all inputs by name and by file; getOutputFilename() then builds folder, name and
 * extension, looks up what is known about that path, and takes, refuses or renames it.
 * Reservations, counters and a "yes to all" answer carry over from call to call, so the order of
 * calls shapes the names. addWritten() records a file once it is in place, so that later lookups
 * can recognise it by its size and time too.
 */
#include "app/convert/outputnames.h"

#include <sys/stat.h>

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <algorithm>

#include "app/core/files/safewrite.h"
#include "app/meta/path.h"
#include "app/meta/template/template.h"
#include "libtvk/api/formats.h"
#include "libtvk/core/formattable.h"

namespace {

// Scripts written on Windows may hold such paths. Here they would be taken as relative to the current folder.
bool isWindowsPath(const QString& folder)
{
    // A drive letter counts only with a slash or nothing after its colon, so a folder such as
    // "a:b" is still allowed.
    static const QRegularExpression start("^([A-Za-z]:([\\\\/]|$)|\\\\\\\\)");
    return start.match(folder).hasMatch();
}

QString withoutLastLevel(const QString& folder)
{
    // The search starts before the trailing slash: "/home/pics/" becomes "/home/", while "/home/"
    // stays, as only the root would be left.
    const int levelStart = folder.lastIndexOf('/', -2) + 1;
    return levelStart > 1 ? folder.left(levelStart) : folder;
}

QString commonFolder(const QStringList& paths)
{
    QString common = folderOf(paths[0]);
    // Cuts whole levels only, since the prefix keeps its trailing slash: "/p/a/" and "/p/b/2.png"
    // leave "/p/". The list must not be empty.
    for (const QString& path : paths)
        while (!path.startsWith(common))
            common = common.left(common.lastIndexOf('/', -2) + 1);
    return common;
}

// The bytes that the file system leaves for a name in front of this end.
int roomBefore(const QString& end)
{
    return longestFileName - QFile::encodeName(end).size();
}

QString join(const QString& folder, const QString& name, const QString& extension, int number = 0)
{
    const QString end =
        (number ? '_' + QString::number(number) : QString()) + (extension.isEmpty() ? "" : '.' + extension);
    // Only the name is shortened, never the number, so that counting up gives a different path
    // even for the longest names.
    return folder + shortened(name, roomBefore(end)) + end;
}

bool hasRoomFor(const QString& nameWithFolders, int bytes)
{
    const QStringList parts = nameWithFolders.split('/');
    // Counts encoded bytes, not characters, and for each level by itself, because a template can
    // contain folders.
    return std::all_of(parts.begin(), parts.end(),
                       [&](const QString& part) { return QFile::encodeName(part).size() <= bytes; });
}

// Evaluates a template for an output name. When that is too long, its longest inserted values are shortened:
// the counters and the template's own text stay.
QString evaluate(const QString& tmpl, const QString& source, TemplateData data, const QString& extension)
{
    QString name;
    TemplateGetString(tmpl, name, {}, source, data);
    if (hasRoomFor(name, roomBefore('.' + extension)))
        return name;
    const int room = roomBefore("_123." + extension);  // it may get a number later
    int fitting = 1;
    // A binary search for the longest value length that fits. A length of 1 is accepted without a
    // test, so the result can still be too long if the template's own text is.
    for (int tooLong = longestFileName; tooLong - fitting > 1;) {
        data.longestValue = (fitting + tooLong) / 2;
        TemplateGetString(tmpl, name, {}, source, data);
        (hasRoomFor(name, room) ? fitting : tooLong) = data.longestValue;
    }
    // The last length tried may have been too long, so the name is made once more with the best
    // one.
    data.longestValue = fitting;
    TemplateGetString(tmpl, name, {}, source, data);
    return name;
}

// Formats with fixed screen sizes may have an extension for each size, which their programs rely on.
QString extensionFor(int format, const TVK_FILEINFO& picture)
{
    if (const _tvk_format* const row = tvkFormatAt(format))
        for (const _tvk_savetype& entry : tvkAcceptedTypes(*row))
            if (entry.Suffix && entry.Width > 0 && entry.Width == picture.Width &&
                entry.Height == picture.Height)
                return entry.Suffix;
    return tvkFormatGetDefaultSuffix(format);
}

QString nameKey(const QString& path)
{
    // Leaves out folder and case, so that files which may be the same one by different roads end
    // up under one key.
    return withoutCase(path.mid(path.lastIndexOf('/') + 1));
}

// Capitalises every word.
QString wordCase(QString name)
{
    const QString wordEnds = "!()._";
    QChar before = ' ';
    for (QChar& c : name) {
        if (c.unicode() > 127 || c.isLetter())
            c = before.isSpace() || wordEnds.contains(before) ? c.toUpper() : c.toLower();
        before = c;
    }
    return name;
}

void applyCase(int mode, QString& name, QString& extension)
{
    switch (mode) {
        case caseLower:
        case caseNameLower:
            name = name.toLower();
            break;
        case caseUpper:
        case caseNameUpper:
            name = name.toUpper();
            break;
        case caseNameWords:
            name = wordCase(name);
            break;
    }
    // The word mode changes the extension too, whereas the other modes for names leave it alone.
    if (mode == caseLower || mode == caseExtensionLower || mode == caseNameWords)
        extension = extension.toLower();
    else if (mode == caseUpper || mode == caseExtensionUpper)
        extension = extension.toUpper();
}

}  // namespace

QString computeBasePathname(const ConvertJob& job)
{
    // A single input has no folder tree to keep, except for its own parent folder.
    if (!job.keepFolders || job.inputs.isEmpty() || (job.inputs.size() == 1 && !job.keepParentFolder))
        return {};
    const QString common = commonFolder(job.inputs);
    // For inputs in /p/trip/, keeping the parent folder makes /p/ the base, so that "trip/" is
    // repeated in the output folder.
    const QString base = job.keepParentFolder ? withoutLastLevel(common) : common;
    return base == "/" ? QString() : base;
}

OutputNames::OutputNames(const ConvertJob& job, Ask ask)
    : m_job(job),
      m_ask(std::move(ask)),
      m_basePath(computeBasePathname(job)),
      m_overwriteMode(job.overwriteMode)
{
    for (const QString& folder : {job.folder, m_basePath})
        if (folder.startsWith('/'))
            m_folders.remember(folder);
    QString folder;
    for (int i = 0; i < job.inputs.size(); ++i) {
        const QString& path = job.inputs[i];
        if (folderOf(path) != folder)
            m_folders.remember(folder = folderOf(path));
        const Place place = lookByThisRoad(path);
        // A later entry overwrites an earlier one, so a file listed as inputs 0 and 2 is known as
        // 2. isTaken() and isListedAgain() rely on getting the last index.
        m_inputs[place.identity] = i;
        if (place.present) {
            m_inputFiles[*place.present] = i;
            remember(path, place.looks);
        }
        // The data file of an Analyze volume is useless without its header file.
        if (path.endsWith(".img", Qt::CaseInsensitive))
            for (const char* const extension : {"hdr", "HDR"})
                if (const Place header = lookByThisRoad(path.chopped(3) + extension); header.present)
                    reserve(header);
    }
}

OutputName OutputNames::getOutputFilename(int input, const TVK_FILEINFO& source, const TVK_FILEINFO& result,
                                          int format, bool isOneOfPages)
{
    OutputName output;
    // Refused and cancelled outputs count too, so the number follows the calls and not the files
    // written.
    output.number = ++m_count;
    if (isWindowsPath(m_job.folder)) {
        output.path = m_job.folder;
        output.refusal = tvkCannotCreate;
        return output;
    }

    QString sourceFolder, sourceExtension;
    splitPathname(m_job.inputs[input], &sourceFolder, &output.base, &sourceExtension);
    output.folder = outputFolder(sourceFolder);
    output.extension = extensionFor(format, result);
    if (!m_job.nameTemplate.isEmpty()) {
        if (m_job.keepExtension && source.Format == format && !sourceExtension.isEmpty())
            output.extension = sourceExtension;
        evaluateTemplate(output, input, source, result);
    }
    applyCase(m_job.caseMode, output.base, output.extension);
    // A failure is only noted here. It becomes the refusal at the end, unless the name has been
    // refused for another reason.
    const short noFolder = m_folders.make(output.folder);
    output.path = join(output.folder, output.base, output.extension);
    if (isOneOfPages)
        numberPage(output, input);

    // Looked up after the page number was added, which may have changed the path.
    const Place place = look(output.path);
    switch (policyFor(output, place, input)) {
        case answerCancel:
            output.isCancelled = true;
            break;
        case answerNo:
            output.refusal = outputExists;
            break;
        case answerRename:
            rename(output);
            break;
        // Covers "yes" as well as "yes to all".
        default:
            reserveName(output, place);
    }
    // The user may have taken long to answer.
    if (!output.refusal)
        output.refusal = noFolder ? noFolder : m_folders.make(output.folder);
    return output;
}

QString OutputNames::outputFolder(const QString& sourceFolder) const
{
    const QString& folder = m_job.folder;
    const bool isBelowBase = !m_basePath.isEmpty() && sourceFolder.startsWith(m_basePath);
    const QString below = isBelowBase ? sourceFolder.mid(m_basePath.size()) : QString();
    if (folder.isEmpty())
        return sourceFolder;
    // With base /p/ and output folder /out, a source in /p/a/ goes to /out/a/.
    if (folder.startsWith('/'))
        return withSlash(folder) + below;
    // A relative folder is put directly below the base: "jpg" turns /p/a/ into /p/jpg/a/.
    if (isBelowBase)
        return m_basePath + withSlash(folder) + below;
    // A relative path of several levels is taken from the first input's folder, so that all
    // outputs share one place.
    if (folder.contains('/'))
        return PathParts(m_job.inputs[0]).folder + withSlash(folder);
    return m_basePath.isEmpty() ? withSlash(sourceFolder + folder) : sourceFolder;
}

void OutputNames::evaluateTemplate(OutputName& output, int input, const TVK_FILEINFO& source,
                                   const TVK_FILEINFO& result)
{
    const QString& path = m_job.inputs[input];
    TemplateData data(path, nullptr);
    data.dateStyle = templateOutputName;
    data.counter = output.number + m_job.startIndex - 1;
    data.source = &source;
    data.destination = &result;
    // The extension must be final by now, as it takes part of the room for the name. The folder is
    // still without the template's own levels, so "$" counts per folder before these are added.
    QString name = evaluate(numberedTemplate(output.folder), path, data, output.extension);
    name.replace(':', '-').replace('\\', '-');

    QString folders;
    // Only a template with a slash of its own makes folders. Otherwise a slash from an inserted
    // value becomes a hyphen below.
    if (m_job.nameTemplate.contains('/'))
        splitPath(name, &folders, &name);
    output.folder += folders;
    output.base = name.replace('/', '-');
}

// "$" is expanded before other values are inserted, because file names can contain it too.
QString OutputNames::numberedTemplate(const QString& folder)
{
    static const QRegularExpression counter("\\$+");
    QString text = m_job.nameTemplate;
    const QRegularExpressionMatch digits = counter.match(text);
    if (digits.hasMatch()) {
        const QString number = QString::number(++m_folderCounts[folder]);
        // Pads to the length of the first run of "$" and never cuts: "$$$" gives 007 for 7, and
        // "$$" gives 100 for 100. Later runs stay as they are.
        text.replace(digits.capturedStart(), digits.capturedLength(),
                     number.rightJustified(digits.capturedLength(), '0'));
    }
    return text;
}

// Existing files are ignored here, so that a second run gives each page the same name as the first.
void OutputNames::numberPage(OutputName& output, int input)
{
    // Kept under the path without a number, so each page goes on where the last one stopped:
    // a.tif, a_1.tif, a_2.tif.
    int& number = m_lastPageNumber[output.path];
    Place place = look(output.path);
    while (isTaken(place, input) || m_pageNames.contains(place.identity)) {
        output.path = join(output.folder, output.base, output.extension, ++number);
        place = look(output.path);
    }
    m_pageNames.insert(place.identity);
}

int OutputNames::policyFor(const OutputName& output, const Place& place, int input)
{
    // Comes before the overwrite mode, so that neither "replace" nor an answer can destroy another
    // output or a source that belongs to another input.
    if (isTaken(place, input))
        return m_overwriteMode == overwriteSkip ? answerNo : answerRename;
    // Any input found here is the current one, as isTaken() has ruled out the others. It is to be
    // deleted anyway, so there is nothing to ask.
    if (!place.present || (m_job.deleteSource && place.input))
        return answerYes;
    switch (m_overwriteMode) {
        case overwriteAsk:
            break;
        case overwriteSkip:
            return answerNo;
        case overwriteReplace:
            return answerYes;
        default:
            return answerRename;
    }
    const int answer = m_ask(output.path);
    // Changes only this object's copy of the mode; the job keeps its own.
    if (answer == answerYesToAll)
        m_overwriteMode = overwriteReplace;
    return answer;
}

void OutputNames::reserveName(OutputName& output, const Place& place)
{
    if (place.present)
        output.replaces = place.input ? Replaces::Source : Replaces::OtherFile;
    if (output.replaces == Replaces::Source && !QFileInfo(output.path).isWritable())
        output.refusal = outputReadOnly;
    reserve(place);
}

void OutputNames::reserve(const Place& place)
{
    // Reserved by name for files still to be written, and by file so that a hard link to it under
    // another name is taken as well.
    m_reservedNames.insert(place.identity);
    if (place.present)
        m_reservedFiles.insert(*place.present);
    // Another thread may put the output into place at any time.
    remember(place.path, {});
}

void OutputNames::remember(const QString& path, const std::optional<FileRoads::Looks>& looks)
{
    m_namesakes[nameKey(path)][path] = m_roads.file(path, looks);
}

void OutputNames::rename(OutputName& output)
{
    output.replaces = Replaces::Nothing;
    const QString path = makeRenamedPath(output.folder, output.base, output.extension);
    if (path.isEmpty())
        output.refusal = outputExists;
    else
        output.path = path;
}

QString OutputNames::makeRenamedPath(const QString& folder, const QString& name, const QString& extension)
{
    // An index that no input has makes isTaken() refuse the names of all inputs, even of the one
    // being converted.
    const int mostNumbers = 9998, noInput = -1;
    // Numbers already tried are not tried again for the same name. After 9998 the result is empty,
    // which rename() turns into a refusal.
    int& number = m_lastSuffix[join(folder, name, extension)];
    while (number < mostNumbers) {
        const QString path = join(folder, name, extension, ++number);
        const Place place = look(path);
        if (place.present || isTaken(place, noInput))
            continue;
        reserve(place);
        return path;
    }
    return {};
}

void OutputNames::addWritten(const QString& path)
{
    const Place place = look(path);
    reserve(place);
    // Has to follow reserve(), which records the path without size and time.
    remember(path, place.looks);
}

bool OutputNames::isListedAgain(int input)
{
    const QString& path = m_job.inputs[input];
    const Place place = look(path);
    // The index is that of the last listing. A file that is not an input has none, which compares
    // as less than any number.
    if (!place.present || place.input <= input)
        return false;
    // The file's other hard links stay when this one goes.
    struct stat facts;
    // This name can go if it is not listed again itself and the later entry is another hard link.
    // A symbolic link does not count, as it may lead to the very name that is deleted.
    const bool isLink = m_inputs.value(place.identity) <= input &&
                        !QFileInfo(m_job.inputs[*place.input]).isSymLink() &&
                        !stat(QFile::encodeName(path), &facts) && facts.st_nlink > 1;
    return !isLink;
}

OutputNames::Place OutputNames::look(const QString& path)
{
    Place place = lookByThisRoad(path);
    const auto namesakes = m_namesakes.constFind(nameKey(path));
    if (!(place.present || m_job.deleteSource) || namesakes == m_namesakes.constEnd())
        return place;
    FileRoads::File file = m_roads.file(path, place.looks);
    file.isMissing = !place.present;
    for (const FileRoads::File& other : *namesakes) {
        if (other.folder == file.folder)
            continue;  // all is known about this road
        const std::optional<bool> isSame = m_roads.areOne(file, other);
        // If it cannot be told whether both are one file, they count as one when something exists
        // at this path, and as different when nothing does.
        if (!isSame.value_or(place.present.has_value()))
            continue;
        if (!place.present) {
            // A union of folders deletes a file from all of them, and an output that is in another with it.
            place.isReserved = true;
            break;
        }
        const Place same = lookByThisRoad(other.path);
        // A doubtful match reserves the place too, so that the output gets another name or is
        // skipped.
        place.isReserved = place.isReserved || same.isReserved || !isSame;
        if (same.input)
            place.input = std::max(place.input.value_or(*same.input), *same.input);
    }
    return place;
}

OutputNames::Place OutputNames::lookByThisRoad(const QString& path)
{
    Place place;
    place.path = path;
    place.identity = m_identity.of(path);
    place.isReserved = m_reservedNames.contains(place.identity);
    if (const auto input = m_inputs.constFind(place.identity); input != m_inputs.constEnd())
        place.input = *input;
    struct stat facts;
    // Follows symbolic links, so a link to an input counts as that input. Without a file, only
    // what is known by name is returned.
    if (stat(QFile::encodeName(path), &facts))
        return place;
    place.present = FileId(facts.st_dev, facts.st_ino);
    place.looks = FileRoads::Looks(facts.st_size, facts.st_mtim.tv_sec);
    place.isReserved = place.isReserved || m_reservedFiles.count(*place.present);
    if (const auto input = m_inputFiles.find(*place.present); input != m_inputFiles.end())
        place.input = std::max(place.input.value_or(input->second), input->second);
    return place;
}

bool OutputNames::isTaken(const Place& place, int input)
{
    // A place without an input is free, and so is the current input's own. If a file is listed as
    // inputs 0 and 2, it is taken for 0, which keeps it readable for 2, but free for 2.
    return place.isReserved || place.input.value_or(input) != input;
}
