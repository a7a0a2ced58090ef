#include "fuzz/window/search.h"

#include <QDir>
#include <QElapsedTimer>
#include <QProcess>
#include <QRegularExpression>
#include <QSet>
#include <cstdio>

#include "tests/app/support/contents.h"

namespace {

const int stepsInPlay = 200;

struct Outcome {
    QString fault;  // empty after a sound end
    QByteArray log;
};

// The same fault has the same name in every play: what happened, and in which of the program's event
// handlers, the last function before the driver's.
QString faultIn(const QString& log)
{
    static const QRegularExpression summary("SUMMARY: .*|.*runtime error: .*|pure virtual method called.*"),
        address("0x[0-9a-f]+|\\(/.*\\)|==\\d+==|\\d+ byte\\(s\\).*"),
        place(" in ([^\n]*) \\S*/(app|fuzz)/\\S+\\n");
    QString fault = summary.match(log).captured(), handler;
    if (fault.isEmpty())
        return "The program has ended early.";
    for (auto places = place.globalMatch(log); places.hasNext();) {
        const QRegularExpressionMatch next = places.next();
        if (next.captured(2) == "fuzz")
            break;
        handler = next.captured(1);
    }
    return (fault.remove(address) + " under " + handler).simplified();
}

// What the witness has counted.
void addCounts(const QByteArray& log, QMap<QString, int>& counts)
{
    static const QRegularExpression line("^COUNT (.*) (\\d+)$", QRegularExpression::MultilineOption);
    for (auto found = line.globalMatch(log); found.hasNext();) {
        const QRegularExpressionMatch match = found.next();
        counts[match.captured(1)] += match.captured(2).toInt();
    }
}

Outcome run(const QStringList& arguments)
{
    QProcess program;
    program.setProcessChannelMode(QProcess::MergedChannels);
    program.start("/proc/self/exe", arguments);
    program.waitForFinished(-1);
    const QByteArray log = program.readAll();
    const bool isSound = program.exitStatus() == QProcess::NormalExit && !program.exitCode();
    return {isSound ? QString() : faultIn(log), log};
}

Outcome repeat(const QStringList& steps, const QString& path)
{
    writeFile(path, steps.join("").toStdString());
    return run({"--repeat", path});
}

// Leaves out ever smaller parts, from the end to the beginning, as long as the fault stays.
QStringList shorten(QStringList steps, const QString& fault, const QString& path)
{
    for (int size = steps.size(); size > 0; size /= 2) {
        for (int first = steps.size() - size; first > -size; first -= size) {
            const int begin = qMax(first, 0);
            const QStringList fewer = steps.mid(0, begin) + steps.mid(first + size);
            if (repeat(fewer, path).fault == fault)
                steps = fewer;
        }
    }
    return steps;
}

}  // namespace

int search(int seconds, unsigned seed, const QString& folder)
{
    QElapsedTimer time;
    QSet<QString> faults;
    QMap<QString, int> counts;
    int plays = 0;
    for (time.start(); time.elapsed() < 1000 * qint64(seconds); ++seed, ++plays) {
        const QString path = QDir(folder).absoluteFilePath(QString::number(seed) + ".steps");
        const Outcome outcome = run({"--play", QString::number(seed), QString::number(stepsInPlay), path});
        addCounts(outcome.log, counts);
        if (outcome.fault.isEmpty() || faults.contains(outcome.fault)) {
            QFile::remove(path);
            continue;
        }
        faults += outcome.fault;
        std::printf("%s\n", qUtf8Printable(outcome.fault));
        std::fflush(stdout);  // the rest takes minutes
        const QString steps = QString::fromStdString(readFile(path));
        const QStringList shortest =
            shorten(steps.split(QRegularExpression("(?<=\n)"), Qt::SkipEmptyParts), outcome.fault, path);
        writeFile(path, shortest.join("").toStdString());
        writeFile(path + ".log", outcome.log.toStdString());
        std::printf("Its steps are in %s\n", qUtf8Printable(path));
        std::fflush(stdout);
    }
    std::printf("%d plays from seed %u on: %d faults\n", plays, seed - unsigned(plays), faults.size());
    for (auto count = counts.begin(); count != counts.end(); ++count)
        std::printf("%6d %s\n", *count, qUtf8Printable(count.key()));
    return faults.isEmpty() ? 0 : 1;
}
