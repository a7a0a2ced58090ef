/*
 * Closes a question of an attended run that nobody has answered for five minutes. The queue's
 * signals start and stop a timer that calls look() every half second, and look() acts only if the
 * question is old enough, the set-up is not in use and something waits for the run to end.
 */
#include "app/main/window/leftquestions.h"

#include <QApplication>

#include "app/main/hotfolders/setupwatch.h"
#include "app/run/runqueue.h"

int LeftQuestions::patience = 5 * 60 * 1000;

LeftQuestions::LeftQuestions(RunQueue& queue, const SetupWatch& setup, const std::function<bool()>& isAwaited)
    : m_queue(queue), m_setup(setup), m_isAwaited(isAwaited)
{
    m_nextLook.setInterval(500);
    connect(&m_nextLook, &QTimer::timeout, this, &LeftQuestions::look);
    connect(&queue, &RunQueue::began, this, [this](const BatchRun* run) {
        if (run->isAttended())
            m_nextLook.start();
    });
    connect(&queue, &RunQueue::ended, &m_nextLook, &QTimer::stop);
}

QWidget* LeftQuestions::openDialog()
{
    QWidget* const dialog = QApplication::activeModalWidget();
    return dialog && dialog->windowModality() == Qt::ApplicationModal ? dialog : nullptr;
}

// One at a time: a dialog may have opened others, and what follows it is left alone too.
void LeftQuestions::look()
{
    QWidget* const dialog = openDialog();
    // Forgetting the time here gives the next question its full patience.
    if (!dialog || !m_queue.run()->isAsking())
        return m_sinceQuestion.invalidate();
    if (!m_sinceQuestion.isValid())
        m_sinceQuestion.start();
    if (m_sinceQuestion.elapsed() < patience || m_setup.isInUse(patience) || !m_isAwaited())
        return;
    // The run is told first, because closing the dialog lets it go on.
    m_queue.run()->leaveAlone();
    QWidget* const popup = QApplication::activePopupWidget();
    (popup ? popup : dialog)->close();
}
