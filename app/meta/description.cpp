/*
 * Reads and edits the comment file of a folder. Each line is parsed into a name and a comment but
 * keeps its original bytes, so that an edit changes little more than the line concerned. Lookups
 * use a hash filled by read(), while set() reads the file afresh, replaces one line, writes
 * everything back and then reloads the hash. The static commentOf() keeps one object per thread
 * and discards it when the folder or the file's time changes.
 */
#include "app/meta/description.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QSaveFile>
#include <QVector>
#include <algorithm>

#include "app/meta/codepages.h"
#include "app/meta/path.h"
#include "libtvk/edit/wholefile.h"

bool Description::s_useUtf8 = false;

namespace {

// 64 MiB. A larger file counts as unreadable, so set() refuses to touch it.
const qint64 largestFile = 64 << 20;
const QByteArray utf8Mark = "\xef\xbb\xbf";  // BOM: some programs write it, and others need it

struct Line {
    QByteArray bytes;  // with its line end
    QString name, comment;
};

int codePage()
{
    return Description::s_useUtf8 ? utf8CodePage : 0;
}

// Names with blanks are in double quotes. Some programs append private data after the character 0x04.
Line parse(const QByteArray& bytes)
{
    // Starts without a name, which marks a line that could not be parsed. Its bytes are kept all
    // the same and written back unchanged.
    Line line{bytes, {}, {}};
    const int start = bytes.startsWith(utf8Mark) ? utf8Mark.size() : 0;
    const QString text = fromCodePage(bytes.mid(start).split('\4').first(), codePage()).trimmed();
    const bool quoted = text.startsWith('"');
    int end = 1;
    // In `"my cat.jpg" asleep` the loop stops at the closing quote, index 11, and the name is the
    // 10 characters from index 1. In `a.jpg Cat` it stops at the blank, index 5, and the name
    // starts at index 0.
    while (end < text.size() && (quoted ? text[end] != '"' : !text[end].isSpace()))
        ++end;
    // Neither a blank after the name nor a closing quote was found.
    if (end >= text.size())
        return line;
    line.name = text.mid(quoted, end - quoted);
    line.comment = text.mid(end + 1).trimmed();
    return line;
}

Line compose(const QString& name, const QString& comment, const QByteArray& lineEnd)
{
    const bool hasSpace = std::any_of(name.begin(), name.end(), [](QChar c) { return c.isSpace(); });
    const QString quote = hasSpace ? "\"" : "";
    return {toCodePage(quote + name + quote + ' ' + comment, codePage()) + lineEnd, name, comment};
}

QString commentFile(const QString& folder)
{
    return QDir(folder).filePath("descript.ion");
}

// Returns false if the file exists but cannot be read completely.
bool readLines(const QString& folder, QVector<Line>* lines)
{
    const QFileInfo info(commentFile(folder));
    if (!info.exists())
        return true;
    std::string content;
    if (info.size() > largestFile || tvkReadWholeFile(QFile::encodeName(info.filePath()), &content))
        return false;
    for (size_t start = 0, end; start < content.size(); start = end) {
        // Without a further '\n', find() returns the largest size_t, and min() makes the line end
        // with the content. "a 1\nb 2" gives the ends 4 and 7.
        end = std::min(content.find('\n', start), content.size() - 1) + 1;
        lines->append(parse(QByteArray(content.data() + start, int(end - start))));
    }
    return true;
}

bool writeLines(const QString& folder, const QVector<Line>& lines)
{
    // A folder without comments keeps no empty file. There being no file to delete is a success
    // too.
    if (lines.isEmpty())
        return !QFile::exists(commentFile(folder)) || QFile::remove(commentFile(folder));
    // Writes to a temporary file, which replaces the old one only in commit(). A failed write
    // makes commit() return false and leaves the old file as it was.
    QSaveFile file(commentFile(folder));
    if (!file.open(QIODevice::WriteOnly))
        return false;
    for (const Line& line : lines)
        file.write(line.bytes);
    return file.commit();
}

// Replaces the line with the same name, or appends it. An empty comment only removes the old line.
void replaceLine(QVector<Line>* lines, const Line& line)
{
    int at = lines->size();
    // Goes backwards, so that removing a line does not shift those still to be checked. All
    // duplicates go, and `at` ends up at the place of the first one, or at the end if there was
    // none.
    for (int i = lines->size() - 1; i >= 0; --i) {
        if (lines->at(i).name == line.name) {
            lines->remove(i);
            at = i;
        }
    }
    if (line.comment.isEmpty())
        return;
    // The last line of a file may lack its line end, and the new line would otherwise be glued to
    // it.
    if (at > 0 && !lines->at(at - 1).bytes.endsWith('\n'))
        (*lines)[at - 1].bytes += '\n';
    lines->insert(at, line);
}

}  // namespace

Description::Description(const QString& folder)
{
    if (!folder.isEmpty())
        read(folder);
}

void Description::read(const QString& folder)
{
    m_folder = folder;
    m_comments.clear();
    QVector<Line> lines;
    readLines(folder, &lines);
    // If a name occurs twice, the later line wins.
    for (const Line& line : lines)
        if (!line.name.isEmpty())
            m_comments.insert(line.name, line.comment);
}

QString Description::get(const QString& path)
{
    QString folder, name;
    splitPath(path, &folder, &name);
    // A bare file name is looked up in the current folder. Cleaning the paths avoids reloading for
    // another spelling of the same folder.
    if (!folder.isEmpty() && QDir::cleanPath(folder) != QDir::cleanPath(m_folder))
        read(folder);
    return m_comments.value(name);
}

// Cached, because the files of a long list usually share a few folders.
QString Description::commentOf(const QString& path)
{
    thread_local Description comments{QString()};
    thread_local QString commentsFolder;
    thread_local QDateTime changed;
    QString folder;
    splitPath(path, &folder, nullptr);
    const QDateTime now = QFileInfo(commentFile(folder)).lastModified();
    // The new object has no folder, so get() below has to read the file again.
    if (folder != commentsFolder || now != changed)
        comments = Description(QString());
    commentsFolder = folder;
    changed = now;
    return now.isValid() ? comments.get(path) : QString();
}

bool Description::set(const QString& path, const QString& text, bool openFolder)
{
    QString folder, name;
    splitPath(path, &folder, &name);
    if (openFolder && !folder.isEmpty())
        m_folder = folder;

    // Read the file again: another program may have changed it.
    QVector<Line> lines;
    // A file that was read only in part must not be written back, since the remaining lines would
    // be lost.
    if (m_folder.isEmpty() || name.isEmpty() || !readLines(m_folder, &lines))
        return false;
    // The first line decides which line end the new one gets.
    const bool dosLines = !lines.isEmpty() && lines.first().bytes.endsWith("\r\n");
    // The pair "\r\n" is replaced first, so that it leaves one blank instead of two.
    const QString comment =
        QString(text).replace("\r\n", " ").replace('\r', ' ').replace('\n', ' ').trimmed();
    const Line line = compose(name, comment, dosLines ? "\r\n" : "\n");
    // A name with quotes or line breaks cannot be represented in this format.
    if (!comment.isEmpty() && parse(line.bytes).name != name)
        return false;
    // The mark belongs to the file, but is stored in the bytes of the first line. If that line is
    // replaced or removed, the mark has to move to the new first line.
    const bool isMarked = !lines.isEmpty() && lines.first().bytes.startsWith(utf8Mark);
    replaceLine(&lines, line);
    if (isMarked && !lines.isEmpty() && !lines.first().bytes.startsWith(utf8Mark))
        lines.first().bytes.prepend(utf8Mark);
    if (!writeLines(m_folder, lines))
        return false;
    read(m_folder);
    return true;
}
