// Closes the main window.
//
// A click on "Close" stops no work unasked. By itself the window closes as soon as that is wanted, no work is
// left and nobody needs it. It is wanted after "Exit after conversion", and while nobody answers the question
// that followed a click. Who needs the window has yet to see how a run went wrong, or has begun something
// new.
#pragma once

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QMessageBox>
#include <QPointer>
#include <QSet>
#include <QTimer>
#include <functional>

class DlgConvert;
class HotFolders;
class RunQueue;
class SetupWatch;
class UnseenErrors;

class Closing : public QObject {
    Q_DECLARE_TR_FUNCTIONS(DlgConvert)

public:
    Closing(DlgConvert& window, RunQueue& queue, HotFolders& hotFolders, SetupWatch& setup,
            UnseenErrors& errors);

    bool request();  // these two are described in DlgConvert
    bool mayClose();

    void onConvert();               // somebody begins anew, and has seen how the last run ended
    void onRunEnded();              // after the window has shown how
    bool isUnderWay() const;        // nothing begins any more
    QStringList leftFiles() const;  // new ones in the hot folders that the next start has to convert

    // A box that nobody has to answer: the run goes on, and may end and close the window.
    QMessageBox* openBox(QMessageBox::Icon icon, const QString& title, const QString& text);

private:
    // What lies on the user's desk.
    struct Desk {
        QSet<QString> files;  // listed
        QByteArray setup;
    };

    bool isHeldOpen() const;
    void askToStopRun();
    void offerToLeaveRun();
    QMessageBox* ask(const QString& text, const QString& yes, const QString& no,
                     const std::function<void()>& close);
    bool tellWhatIsMissing();  // and closes afterwards; false if there is nothing to tell

    void closeWhenDone();
    bool isWanted();
    bool isNeeded();
    bool isWorkLeft() const;

    DlgConvert& m_window;
    RunQueue& m_queue;
    HotFolders& m_hotFolders;
    SetupWatch& m_setup;
    UnseenErrors& m_errors;

    QPointer<QMessageBox> m_question;
    bool m_isAgreed = false;  // it was answered with yes: what waits stays as it is
    bool m_isNeeded = false;
    Desk m_left;               // by the last run
    QElapsedTimer m_sinceRun;  // has ended, or the question has opened while new files waited for one
    QTimer m_nextLook;
};
