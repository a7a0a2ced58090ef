#include "app/main/window/statusform.h"

#include <QEvent>
#include <QMenu>
#include <QScrollBar>

#include "app/panels/widgets/darkpalette.h"
#include "app/run/runtexts.h"
#include "ui_dlgconvert.h"

namespace {

// Log lines are batched: thousands may arrive per second, and the view appends them much faster in one piece.
const int logDelay = 100;  // milliseconds

}  // namespace

StatusForm::StatusForm(const Ui::DlgConvertClass& form, QWidget* window) : QObject(window), ui(&form)
{
    connect(ui->teLog, &QWidget::customContextMenuRequested, this, &StatusForm::onLogContextMenu);
    ui->teLog->installEventFilter(this);
    ui->teLog->setTabStopDistance(ui->teLog->fontMetrics().height());  // the sizes stand below their file
    m_logTimer.setSingleShot(true);
    connect(&m_logTimer, &QTimer::timeout, this, &StatusForm::flushLog);
    // The row keeps its height while hidden, or the log would jump when a run begins and ends.
    QSizePolicy policy = ui->label_10->sizePolicy();
    policy.setRetainSizeWhenHidden(true);
    ui->label_10->setSizePolicy(policy);
    showEstimates(false);
    showErrors(0);
}

void StatusForm::clear()
{
    m_unshownLog.clear();
    ui->teLog->clear();
}

void StatusForm::log(const QString& text)
{
    m_unshownLog += text;
    if (!m_logTimer.isActive())
        m_logTimer.start(logDelay);
}

// A hidden view does not know its height, and would be scrolled past its text: a white page.
void StatusForm::flushLog()
{
    if (!ui->teLog->isVisible())
        return;
    const bool followsEnd = std::exchange(m_followsEnd, false) || isAtEnd();
    if (!m_unshownLog.isEmpty())
        ui->teLog->appendPlainText(std::exchange(m_unshownLog, {}).join('\n'));
    if (followsEnd)
        ui->teLog->verticalScrollBar()->setValue(ui->teLog->verticalScrollBar()->maximum());
}

bool StatusForm::isAtEnd() const
{
    return ui->teLog->verticalScrollBar()->value() == ui->teLog->verticalScrollBar()->maximum();
}

// The log goes on at its end whenever it was there before the view has changed.
bool StatusForm::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::Show || event->type() == QEvent::Resize) {
        m_followsEnd |= isAtEnd();
        m_logTimer.start(0);
    }
    return false;
}

void StatusForm::showErrors(int count)
{
    QPalette red;
    red.setColor(QPalette::WindowText, isDark(ui->teLog->palette()) ? QColor(255, 140, 130) : Qt::red);
    red.setColor(QPalette::Disabled, QPalette::WindowText, QColor(120, 120, 120));
    ui->lError->setNum(count);
    for (QLabel* const label : {ui->lError2, ui->lError}) {
        label->setPalette(red);
        label->setVisible(count > 0);
    }
}

void StatusForm::showProgress(const BatchRun::Progress& progress)
{
    showEstimates(true);
    ui->lFiles->setText(tr("%1 of %2 files").arg(progress.filesDone).arg(progress.files));
    ui->pbLog->setRange(0, progress.files);  // a range of 0 shows a busy indicator
    ui->pbLog->setValue(progress.filesDone);
    if (progress.millisecondsLeft < 0) {
        ui->lEndTime->clear();
        ui->lRemaining->clear();
        return;
    }
    ui->lEndTime->setText(QLocale::system().toString(QTime::currentTime().addMSecs(progress.millisecondsLeft),
                                                     QLocale::ShortFormat));
    ui->lRemaining->setText(QCoreApplication::translate("Convert", "%1 file(s) - %2% - %3")
                                .arg(progress.files - progress.filesDone)
                                .arg(100 - progress.percent)
                                .arg(remainingText(progress.millisecondsLeft / 1000)));
}

void StatusForm::showDelivery(int percent)
{
    showEstimates(false);
    ui->pbLog->setRange(0, percent < 0 ? 0 : 100);
    ui->pbLog->setValue(percent);
}

void StatusForm::showEnd(const BatchRun::Progress& progress)
{
    flushLog();
    showEstimates(false);
    ui->pbLog->setRange(0, qMax(1, progress.files));  // leaves busy mode; full only if all files were done
    ui->pbLog->setValue(progress.filesDone);
}

void StatusForm::showEstimates(bool areShown)
{
    for (QLabel* const label : {ui->label_10, ui->lEndTime, ui->label_12, ui->lRemaining})
        label->setVisible(areShown);
}

QString StatusForm::logText() const
{
    const QString shown = ui->teLog->toPlainText();
    return (shown.isEmpty() ? m_unshownLog : QStringList(shown) + m_unshownLog).join('\n');
}

void StatusForm::onLogContextMenu(const QPoint& point)
{
    QMenu menu(ui->teLog);
    menu.addAction(tr("Save log as..."));
    if (menu.exec(ui->teLog->mapToGlobal(point)))
        emit logSaveRequested();
}
