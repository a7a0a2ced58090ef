// Ends the wait for somebody who has left. A run of the list may ask something when its files are converted,
// or why its upload has failed, and new files in the hot folders would wait all night for the answer. So
// whatever it has open is closed then, as if cancelled: its outputs are kept, and the error stays in sight.
#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QTimer>
#include <functional>

class RunQueue;
class SetupWatch;

class LeftQuestions : public QObject {
public:
    static int patience;  // milliseconds without an answer, a click or a key

    // "isAwaited" tells whether a batch waits for the end of the run, and could begin then.
    LeftQuestions(RunQueue& queue, const SetupWatch& setup, const std::function<bool()>& isAwaited);

    static QWidget* openDialog();  // that something waits for; notices are none

private:
    void look();

    RunQueue& m_queue;
    const SetupWatch& m_setup;
    const std::function<bool()> m_isAwaited;
    QTimer m_nextLook;
    QElapsedTimer m_sinceQuestion;
};
