#include "app/run/runtexts.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QLocale>

#include "app/meta/path.h"

namespace {

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(RunTexts)
};

qint64 changeInPercent(qint64 before, qint64 after)
{
    return before > 0 ? (after - before) * 100 / before : 0;
}

QString wholeHours(int seconds)
{
    return seconds < 3600 ? QString() : Texts::tr("%n hour(s) and ", nullptr, seconds / 3600);
}

QString durationText(int seconds)
{
    return seconds < 60 ? Texts::tr("%n second(s)", nullptr, seconds)
                        : wholeHours(seconds) + Texts::tr("%n minute(s)", nullptr, seconds % 3600 / 60);
}

// Empty if nothing is known that would help.
QString reasonOf(int code, int largestSide)
{
    switch (code) {
        case tvkDiskFull:
            return Texts::tr("the disk is full");
        case tvkNoMemory:
            return Texts::tr("there is not enough memory");
        case tvkWriteError:
            return Texts::tr("write error");
        case tvkWrongSize:
            return largestSide ? Texts::tr("the format holds at most %1 x %1 pixels").arg(largestSide)
                               : Texts::tr("the format doesn't hold pictures of this size");
        case tvkWrongType:
            return Texts::tr("the format doesn't hold such pictures");
        case tvkCorrupt:
            return Texts::tr("the file is damaged");
        default:
            return {};
    }
}

}  // namespace

QString runErrorText(int code, int largestSide)
{
    switch (code) {
        case tvkNotRecognised:
            return Texts::tr("not a picture");
        case tvkNoFormat:
            return Texts::tr("the format can't be written on this computer");
        case tvkCannotOpen:
            return Texts::tr("open error");
        case tvkReadError:
            return Texts::tr("read error");
        case tvkCannotCreate:
            return Texts::tr("create error");
        case sourceDamaged:
            return Texts::tr("damaged, only a part could be read");
        case outputExists:
            return Texts::tr("skipped, file already exists!");
        case outputReadOnly:
            return Texts::tr("has read-only attribute, and can't be overwritten!");
        default:
            const QString reason = reasonOf(code, largestSide);
            return Texts::tr("failed") + (reason.isEmpty() ? reason : ": " + reason);
    }
}

QString changeText(qint64 sizeBefore, qint64 sizeAfter)
{
    return QString("%1 -> %2 (%3%)")
        .arg(fileSizeText(sizeBefore), fileSizeText(sizeAfter),
             QString::number(changeInPercent(sizeBefore, sizeAfter)));
}

QString remainingText(int seconds)
{
    return seconds < 60
               ? Texts::tr("%n second(s) remaining", nullptr, seconds)
               : wholeHours(seconds) + Texts::tr("%n minute(s) remaining", nullptr, seconds % 3600 / 60);
}

QString runSummary(const ConvertThread::Counts& counts, int files, int seconds)
{
    QString text = "\n";
    const auto add = [&](const QString& caption, const QString& value) {
        text += caption + ' ' + value + '\n';
    };
    add(Texts::tr("Input files:"), QString::number(files));
    add(Texts::tr("Extracted pages:"), QString::number(counts.extractedPages));
    if (counts.saves > counts.overwritten)
        add(Texts::tr("New files:"), QString::number(counts.saves - counts.overwritten));
    if (counts.overwritten)
        add(Texts::tr("Overwritten:"), QString::number(counts.overwritten));
    if (counts.skipped)
        add(Texts::tr("Skipped:"), QString::number(counts.skipped));
    if (counts.inputSize > 0) {
        text += '\n';
        add(Texts::tr("Total input file size:"), fileSizeText(counts.inputSize));
        add(Texts::tr("Total output file size:"), fileSizeText(counts.outputSize));
        add(Texts::tr("File size ratio:"),
            QString::number(changeInPercent(counts.inputSize, counts.outputSize)) + '%');
    }
    text += '\n';
    add(Texts::tr("Total Duration:"), durationText(seconds));
    return text;
}

QString currentTimeText()
{
    return QLocale::system().toString(QDateTime::currentDateTime(), QLocale::ShortFormat);
}
