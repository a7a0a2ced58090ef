/*
 * Plays with one seed after another in several processes until the time is up, shortens the steps
 * of each new fault, and at the end sums up what was reached. search() forks the processes, which
 * share the next seed and the known faults in common memory and send their text through one pipe.
 * The parent adds up the lines that begin with COUNT and prints the others. Each play is a further
 * fork whose output goes to a temporary file, from which the name of the fault is taken.
 */
#include "fuzz/window/search.h"

#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QMap>
#include <QRegularExpression>
#include <algorithm>
#include <atomic>
#include <csignal>
#include <cstdio>

#include "fuzz/window/witness.h"
#include "tests/app/support/contents.h"

namespace {

const int stepsInPlay = 300;
// Marks the steps of a play that hasn't been judged yet, so that search() can remove what an
// interrupted one leaves behind.
const char unfinished[] = ".unfinished";

struct Outcome {
    QString fault;  // empty after a sound end
    QByteArray log;
};

// What the processes of a search share.
struct Shared {
    std::atomic<unsigned> nextSeed;
    std::atomic<size_t> faults[1000];

    // False if another process has seen it before.
    bool isNew(const QString& fault)
    {
        // Never 0, which stands for a free place.
        const size_t name = qHash(fault) | 1;
        for (std::atomic<size_t>& known : faults) {
            size_t expected = 0;
            // Takes the place only if it is free, in one go, so of two processes with the same
            // fault just one gets true. Otherwise `expected` receives the name found there. Once
            // all 1000 places are taken, further faults count as known.
            if (known.compare_exchange_strong(expected, name))
                return true;
            if (expected == name)
                return false;
        }
        return false;
    }
};

// The same fault has the same name in every play: what happened, in which of the program's functions, and in
// which of its event handlers, the last function before the driver's.
QString faultIn(const QString& log)
{
    static const QRegularExpression summary("SUMMARY: .*|.*runtime error: .*|pure virtual method called.*"),
        address("0x[0-9a-f]+|\\(/.*\\)|==\\d+==|\\d+ byte\\(s\\).*"), abortion(" nptl/.*"),
        place(" in ([^\n]*) \\S*/(app|fuzz|libtvk|plugins)/\\S+\\n");
    QString fault = summary.match(log).captured(), first, handler;
    // The play has failed, but the log has no line that says why.
    if (fault.isEmpty())
        return "The program has ended early.";
    // A stack is listed from the inside out. With save, onClick and then a function in fuzz/,
    // `first` is save and `handler` is onClick.
    for (auto places = place.globalMatch(log); places.hasNext();) {
        const QRegularExpressionMatch next = places.next();
        if (next.captured(2) == "fuzz")
            break;
        handler = next.captured(1);
        if (first.isEmpty())
            first = handler;
    }
    // Addresses, process numbers and sizes differ between plays and would make the same fault look
    // new.
    fault.remove(address);
    // An abort is reported inside the C library, so the program's innermost function takes that
    // place.
    if (fault.contains(abortion))
        fault.replace(abortion, " in " + first);
    return (handler.isEmpty() ? fault : fault + " under " + handler).simplified();
}

class Searcher {
public:
    Searcher(const Use& use, const QString& folder, Shared& shared)
        : m_use(use), m_folder(folder), m_shared(shared)
    {
    }

    void playOnce() const
    {
        // One atomic step, so no two processes play the same seed.
        const unsigned seed = m_shared.nextSeed++;
        const QString path = m_folder.absoluteFilePath(QString::number(seed) + ".steps");
        const QString played = path + unfinished;
        const Outcome outcome =
            run([&](int output) { return playAtRandom(m_use, seed, stepsInPlay, played, output); });
        // Told before the return below, so that plays without a fault count too.
        const QByteArray counts = "COUNT plays 1\n" + countsIn(outcome.log);
        tell(counts);
        const QString steps = QString::fromStdString(readFile(played));
        QFile::remove(played);
        // isNew also records the fault, so it is asked once, and only if there is one.
        if (outcome.fault.isEmpty() || !m_shared.isNew(outcome.fault))
            return;
        tell("COUNT faults 1\n" + outcome.fault.toUtf8() + '\n');
        // Split behind each line end, so the steps keep theirs and joining them gives the file
        // again.
        const QString shortest =
            shorten(steps.split(QRegularExpression("(?<=\n)"), Qt::SkipEmptyParts), outcome.fault, path)
                .join("");
        // shorten() leaves the steps it tried last in this file, and those may not lead to the
        // fault. The log is that of the whole play.
        writeFile(path, shortest.toStdString());
        writeFile(path + ".log", outcome.log.toStdString());
        tell(QString("%1\nThese steps are in %2\n\n").arg(outcome.fault + '\n' + shortest, path).toUtf8());
    }

private:
    // The other processes write to the same pipe.
    static void tell(const QByteArray& text)
    {
        // A single write, as a pipe keeps up to PIPE_BUF bytes of one write together.
        if (write(STDOUT_FILENO, text.data(), size_t(text.size())) < 0)
            std::_Exit(1);
    }

    static QByteArray countsIn(const QByteArray& log)
    {
        QByteArray counts;
        for (const QByteArray& line : log.split('\n'))
            if (line.startsWith("COUNT "))
                counts += line + '\n';
        return counts;
    }

    static Outcome run(const std::function<int(int)>& play)
    {
        std::FILE* const log = std::tmpfile();
        const int code = play(fileno(log));
        // The child wrote through a copy of this descriptor, which shares its position, so that is
        // now at the end.
        std::rewind(log);
        QFile reader;
        reader.open(log, QIODevice::ReadOnly);
        const QByteArray text = reader.readAll();
        std::fclose(log);
        // The exit code decides whether there is a fault; the text only names it.
        return {code ? faultIn(text) : QString(), text};
    }

    bool leadsTo(const QString& fault, const QStringList& steps, const QString& path) const
    {
        writeFile(path, steps.join("").toStdString());
        // The name must be exactly the same, or shortening could drift to another fault.
        return run([&](int output) { return repeatSteps(m_use, path, output); }).fault == fault;
    }

    // What is done in one go begins with a page of the window.
    static bool isBeginning(const QString& step) { return step.startsWith("page\t"); }

    QStringList shorten(QStringList steps, const QString& fault, const QString& path) const
    {
        // Tries fewer steps and, if they still lead to the fault, goes on with them. So `steps`
        // may shrink during the loops below.
        const auto keep = [&](const QStringList& fewer) {
            const bool isEnough = leadsTo(fault, fewer, path);
            if (isEnough)
                steps = fewer;
            return isEnough;
        };
        // Mostly the last things are enough, after the first step, which fills the list.
        int things = 0;
        // Tries the last thing, then the last two, four, eight and so on, each with the first step
        // in front. After a success the index no longer fits the shorter list, hence the break.
        for (int i = steps.size() - 1, wanted = 1; i > 1; --i) {
            if (!isBeginning(steps[i]) || ++things < wanted)
                continue;
            if (keep(steps.mid(0, 1) + steps.mid(i)))
                break;
            wanted *= 2;
        }
        for (int i = steps.size() - 1, end = steps.size(); i > 0; --i) {
            if (isBeginning(steps[i])) {
                // Leaves out one whole thing, from i up to `end`. The next one ends at i in either
                // case: if this one went, what followed it has moved there.
                keep(steps.mid(0, i) + steps.mid(end));
                end = i;
            }
        }
        // Then ever smaller parts, from the end to the beginning.
        for (int size = qMin(8, steps.size()); size > 0; size /= 2) {
            // Parts of 8, 4, 2 and 1 steps. The last may reach beyond the beginning: with 10 steps
            // and size 8, `first` is 2 and then -6, which leaves out steps 0 and 1. Going
            // backwards, removed steps don't move those still to be tried.
            for (int first = steps.size() - size; first > -size; first -= size)
                keep(steps.mid(0, qMax(first, 0)) + steps.mid(first + size));
        }
        return steps;
    }

    const Use m_use;
    const QDir m_folder;
    Shared& m_shared;
};

// "format png", "action crop": one line for each first word.
void showGroup(const QString& group, const QMap<QString, int>& counts)
{
    QStringList reached, missed;
    // Goes through all known names rather than the counts, so that those without a count show up
    // as missed.
    for (const QString& name : Witness::names(group)) {
        const int count = counts.value(group + ' ' + name);
        (count ? reached : missed) += count ? QString("%1 %2").arg(name).arg(count) : name;
    }
    std::printf("%s: %s\n", qUtf8Printable(group), qUtf8Printable(reached.join(", ")));
    if (!missed.isEmpty())
        std::printf("%s, never reached: %s\n", qUtf8Printable(group), qUtf8Printable(missed.join(", ")));
}

}  // namespace

int search(const Use& use, int seconds, int processors, unsigned seed, const QString& folder)
{
    // Shared memory, since after a fork a change to ordinary memory stays in the process that made
    // it.
    void* const memory =
        mmap(nullptr, sizeof(Shared), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    int ends[2];
    if (memory == MAP_FAILED || pipe(ends)) {
        std::perror("search");
        return 2;
    }
    Shared& shared = *new (memory) Shared{{seed}, {}};

    // Each play is a copy of a process that has loaded the program and done nothing else yet.
    QElapsedTimer time;
    time.start();
    for (int i = 0; i < processors; ++i) {
        if (fork())
            continue;
        dup2(ends[1], STDOUT_FILENO);
        close(ends[0]);
        close(ends[1]);
        const Searcher searcher(use, folder, shared);
        // Looked at only between plays, so a fault found late is still shortened to the end.
        while (time.elapsed() < 1000 * qint64(seconds))
            searcher.playOnce();
        // Keeps the child from going on with the parent's loop.
        std::_Exit(0);
    }
    // While the parent held this end open, the loop below would never see the end of the pipe.
    close(ends[1]);
    std::signal(SIGINT, SIG_IGN);  // it ends the plays, and the counts follow

    QMap<QString, int> counts;
    std::FILE* const lines = fdopen(ends[0], "r");
    char* line = nullptr;
    for (size_t size = 0; getline(&line, &size, lines) > 0;) {
        const QString text = QString::fromUtf8(line).chopped(1);
        // "COUNT format png 12" adds 12 to "format png".
        if (text.startsWith("COUNT "))
            counts[text.section(' ', 1, -2)] += text.section(' ', -1).toInt();
        else
            std::printf("%s", line);
        std::fflush(stdout);
    }
    std::free(line);
    std::fclose(lines);
    // The processes have to be gone before their unfinished files are cleared away.
    while (wait(nullptr) > 0) {
    }
    const QDir findings(folder);
    for (const QString& left : findings.entryList({QString("*") + unfinished}, QDir::Files))
        QFile::remove(findings.filePath(left));

    std::printf("From seed %u on:\n", seed);
    // The groups of Witness are left for showGroup.
    for (auto count = counts.begin(); count != counts.end(); ++count)
        if (!Witness::groups().contains(count.key().section(' ', 0, 0)))
            std::printf("%6d %s\n", *count, qUtf8Printable(count.key()));
    int count = 0;
    // Made only after the forks, since each play makes an application of its own and Qt allows one
    // in a process.
    const QCoreApplication plugInsAreBeside(count, nullptr);
    for (const QString& group : Witness::groups())
        showGroup(group, counts);
    return counts.value("faults") ? 1 : 0;
}
