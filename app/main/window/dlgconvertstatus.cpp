// The main window's status page: the log of a run, its progress and its summary.
#include <QDir>
#include <QFileDialog>
#include <QMenu>
#include <QSaveFile>
#include <QScrollBar>

#include "app/main/savename.h"
#include "app/main/window/dlgconvert.h"
#include "app/meta/path.h"
#include "ui_dlgconvert.h"

namespace {

// Log lines are batched: thousands may arrive per second, and the view appends them much faster in one piece.
const int logDelay = 100;  // milliseconds

// Reports a run to the user while it goes on and when it is over. The slots for the conversion
// turn each event into text for log(), which collects the lines until flushLog appends them to the
// view in one piece. Errors are counted in m_run->errors and shown by showErrors; finished files
// go through showFilesDone, whose progress bar also remembers the highest count so far. m_run has
// to be set before these slots run, and onThreadStarted resets the display for it. The log can be
// exported together with the list of actions.
qint64 changeInPercent(qint64 before, qint64 after)
{
    // Multiplied before dividing, since whole numbers would lose the fraction: from 200 to 150
    // gives -50 * 100 / 200 = -25, while -50 / 200 would be 0. An empty source gives 0 instead of
    // a division by zero.
    return before > 0 ? (after - before) * 100 / before : 0;
}

QString wholeHours(int seconds)
{
    return seconds < 3600 ? QString() : DlgConvert::tr("%n hour(s) and ", nullptr, seconds / 3600);
}

// Seconds are shown only below one minute and are cut off above: 3725 seconds give 3725 / 3600 = 1
// hour and 125 / 60 = 2 minutes. Below one hour wholeHours adds nothing.
QString durationText(int seconds)
{
    return seconds < 60 ? DlgConvert::tr("%n second(s)", nullptr, seconds)
                        : wholeHours(seconds) + DlgConvert::tr("%n minute(s)", nullptr, seconds % 3600 / 60);
}

QString remainingText(int seconds)
{
    return seconds < 60
               ? DlgConvert::tr("%n second(s) remaining", nullptr, seconds)
               : wholeHours(seconds) + DlgConvert::tr("%n minute(s) remaining", nullptr, seconds % 3600 / 60);
}

}  // namespace

void DlgConvert::setupStatus()
{
    connect(ui->teLog, &QWidget::customContextMenuRequested, this, &DlgConvert::onLogContextMenu);
    m_logTimer.setSingleShot(true);
    connect(&m_logTimer, &QTimer::timeout, this, &DlgConvert::flushLog);
    // The row keeps its height while hidden: a log view that shrinks would stop scrolling to its end.
    QSizePolicy policy = ui->label_10->sizePolicy();
    policy.setRetainSizeWhenHidden(true);
    ui->label_10->setSizePolicy(policy);
}

void DlgConvert::log(const QString& text)
{
    m_unshownLog += text;
    // A running timer is not started again. Otherwise a steady stream of lines would put off the
    // display for as long as it lasts.
    if (!m_logTimer.isActive())
        m_logTimer.start(logDelay);
}

void DlgConvert::flushLog()
{
    // exportLog flushes too, so the timer may find nothing left. Appending an empty text would add
    // a blank line.
    if (m_unshownLog.isEmpty())
        return;
    // The view scrolls to the end by itself only while its page is visible.
    QScrollBar* const bar = ui->teLog->verticalScrollBar();
    // Has to be asked before the text is added, which raises the maximum. If the user has scrolled
    // up to read, the view stays where it is.
    const bool isAtEnd = bar->value() == bar->maximum();
    ui->teLog->appendPlainText(std::exchange(m_unshownLog, {}).join('\n'));
    if (isAtEnd)
        bar->setValue(bar->maximum());
}

void DlgConvert::showErrors(int count)
{
    // Lightness runs from 0 to 255, so below 128 the theme counts as dark and gets a paler red,
    // which is easier to read there.
    const bool isDark = palette().window().color().lightness() < 128;
    QPalette red;
    red.setColor(QPalette::WindowText, isDark ? QColor(255, 140, 130) : Qt::red);
    // Has to follow the line above, which sets the colour for every group, the disabled one
    // included.
    red.setColor(QPalette::Disabled, QPalette::WindowText, QColor(120, 120, 120));
    ui->lError->setNum(count);
    for (QLabel* const label : {ui->lError2, ui->lError}) {
        label->setPalette(red);
        label->setVisible(count > 0);
    }
}

void DlgConvert::showFilesDone(int count)
{
    ui->lFiles->setText(tr("%1 of %2 files").arg(count).arg(m_run->files));
    ui->pbLog->setRange(0, m_run->files);  // a range of 0 shows a busy indicator
    ui->pbLog->setValue(count);
}

// Callers test the code first, so 0, which stands for success, does not get here.
QString DlgConvert::getErrorString(int code)
{
    switch (code) {
        case tvkNotRecognised:
            return tr("not a picture");
        case tvkCannotOpen:
            return tr("open error");
        case tvkCannotCreate:
            return tr("create error");
        case sourceDamaged:
            return tr("damaged, only a part could be read");
        case outputExists:
            return tr("skipped, file already exists!");
        case outputReadOnly:
            return tr("has read-only attribute, and can't be overwritten!");
        default:
            return tr("failed");
    }
}

void DlgConvert::onThreadStarted()
{
    // Other runs add their lines below those already shown.
    if (m_run->isFromList)
        ui->teLog->clear();
    ui->lEndTime->clear();
    ui->lRemaining->clear();
    showErrors(0);
    showFilesDone(0);
}

void DlgConvert::onThreadLoad(int, const QString& path)
{
    log(path + " : " + tr("loading"));
}

void DlgConvert::onThreadLoaded(int, const QString& path, const ConvertThread::MapInfo& info, int error)
{
    QString line = path;
    // A page of 0 is left out. Page 2 of a file gives "scan.tif (2) 800x600x24 : loaded".
    if (info["page"] > 0)
        line += QString(" (%1)").arg(info["page"]);
    line += QString(" %1x%2x%3").arg(info["width"]).arg(info["height"]).arg(info["bpp"]);
    log(line + " : " + (error ? getErrorString(error) : tr("loaded")));
    if (error)
        showErrors(++m_run->errors);
}

void DlgConvert::onThreadSaved(int index, const QString& path, const ConvertThread::MapInfo& info, int error)
{
    log(path + " : " + (error ? getErrorString(error) : tr("saved")));
    if (error) {
        if (error != outputExists)  // skipping is the user's choice
            showErrors(++m_run->errors);
    } else {
        const int before = info["isize"], after = info["osize"];
        log(QString("\t\t%1 -> %2 (%3%)")
                .arg(fileSizeText(before), fileSizeText(after),
                     QString::number(changeInPercent(before, after))));
        // Only files that were really saved are collected, neither failed nor skipped ones.
        m_run->outputs += path;
    }
    // A blank line sets this file off from the next one; an index of -1 gets none.
    if (index != -1)
        log({});
}

void DlgConvert::onThreadInfo(int, const QString& path, const QString& text)
{
    log(path + '\n' + text + '\n');
}

void DlgConvert::onUploaded(const QString& path)
{
    log(QFileInfo(path).fileName() + ": " + tr("uploaded"));
}

void DlgConvert::onThreadProgress(int percent, int filesLeft, int millisecondsLeft)
{
    // After 7 of 10 files, a late report with 4 files left gives 6 and is dropped as a whole. An
    // equal count passes, so percentage and time still move within a file.
    const int done = m_run->files - filesLeft;
    if (done < ui->pbLog->value())  // another thread has overtaken this one
        return;
    showFilesDone(done);
    ui->lEndTime->setText(
        QLocale::system().toString(QTime::currentTime().addMSecs(millisecondsLeft), QLocale::ShortFormat));
    // A negative estimate is shown as 0 seconds.
    const QString remaining = remainingText(qMax(0, millisecondsLeft / 1000));
    emit titleChangeRequest(QString("Ravinex - %1% - %2").arg(percent).arg(remaining));
    // The label tells what is left, so it turns the percentage round: at 30 the title says 30% and
    // the label 70%.
    ui->lRemaining->setText(QCoreApplication::translate("Convert", "%1 file(s) - %2% - %3")
                                .arg(filesLeft)
                                .arg(100 - percent)
                                .arg(remaining));
}

QString DlgConvert::summary(const ConvertThread::Counts& counts) const
{
    QString text = "\n";
    const auto add = [&](const QString& caption, const QString& value) {
        text += caption + ' ' + value + '\n';
    };
    add(tr("Input files:"), QString::number(m_run->files));
    add(tr("Extracted pages:"), QString::number(counts.extractedPages));
    // The saves include the overwritten files: 10 saves with 3 overwritten are 7 new files. Counts
    // of zero get no line, apart from input files and extracted pages.
    if (counts.saves > counts.overwritten)
        add(tr("New files:"), QString::number(counts.saves - counts.overwritten));
    if (counts.overwritten)
        add(tr("Overwritten:"), QString::number(counts.overwritten));
    if (counts.skipped)
        add(tr("Skipped:"), QString::number(counts.skipped));
    if (counts.inputSize > 0) {
        text += '\n';
        add(tr("Total input file size:"), fileSizeText(counts.inputSize));
        add(tr("Total output file size:"), fileSizeText(counts.outputSize));
        add(tr("File size ratio:"),
            QString::number(changeInPercent(counts.inputSize, counts.outputSize)) + '%');
    }
    text += '\n';
    add(tr("Total Duration:"), durationText(int(m_run->time.elapsed() / 1000)));
    return text;
}

void DlgConvert::onLogContextMenu(const QPoint& point)
{
    QMenu menu(this);
    menu.addAction(tr("Save log as..."));
    // The menu has a single action, so any result means that one. Closing the menu without a
    // choice gives null.
    if (menu.exec(ui->teLog->mapToGlobal(point)))
        exportLog();
}

void DlgConvert::exportLog()
{
    const QString title = tr("Export log");
    const QString path = withSuffix(
        this, QFileDialog::getSaveFileName(parentWidget(), title, m_scriptFolder, "*.txt"), ".txt");
    if (path.isEmpty())
        return;
    // Lines may still be waiting for the timer. Flushing after the file dialog also takes in those
    // that came while it was open.
    flushLog();
    QString text = ui->teLog->toPlainText() + '\n' + QString(46, '-') + '\n';
    // These are the actions in the list at the time of the export.
    for (const auto& [action, params] : ui->apActionList->getScript()) {
        text += action + '\n';
        for (const auto& [name, value] : params)
            text += '\t' + name + ": " + value.toString() + '\n';
    }
    QSaveFile file(path);
    // QSaveFile replaces the target only in commit, so a failed write leaves an existing file as
    // it was.
    if (!file.open(QIODevice::WriteOnly) || file.write(text.toUtf8()) < 0 || !file.commit())
        warn(title, tr("%1 could not be written.").arg(path));
}
