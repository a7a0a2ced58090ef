#include "app/platform/endsignals.h"

#include <fcntl.h>
#include <unistd.h>

#include <QApplication>
#include <QEvent>
#include <QSocketNotifier>
#include <QTimer>
#include <cerrno>
#include <csignal>

namespace {

int ends[2];  // of a pipe, as a signal handler may do little else than write
bool isClosingWindows = false;

void tellWindow(int)
{
    const int error = errno;
    [[maybe_unused]] const ssize_t written = write(ends[1], "", 1);
    errno = error;
}

// The end of the session comes as a quit, at which Qt closes the windows.
class SessionEnd : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject* object, QEvent* event) override
    {
        if (object == qApp && event->type() == QEvent::Quit) {
            isClosingWindows = true;
            QTimer::singleShot(0, this, [] { isClosingWindows = false; });
        }
        return false;
    }
};

}  // namespace

void closeWindowsOnSessionEnd()
{
    // Otherwise Qt closes them when the session asks whether it may end, and takes a run that has yet to stop
    // for a no.
    QGuiApplication::setFallbackSessionManagementEnabled(false);
    qApp->installEventFilter(new SessionEnd(qApp));
}

void closeWindowsOnEndSignals()
{
    if (pipe2(ends, O_CLOEXEC | O_NONBLOCK) != 0)
        return;
    auto* const notifier = new QSocketNotifier(ends[0], QSocketNotifier::Read, qApp);
    QObject::connect(notifier, &QSocketNotifier::activated, qApp, [notifier] {
        notifier->setEnabled(false);
        closeWindowsForGood();
    });

    for (const int signal : {SIGTERM, SIGHUP, SIGINT}) {
        struct sigaction action = {};
        sigaction(signal, nullptr, &action);
        if (action.sa_handler == SIG_IGN)  // by nohup
            continue;
        action.sa_handler = tellWindow;
        action.sa_flags = SA_RESTART | int(SA_RESETHAND);
        sigaction(signal, &action, nullptr);
    }
}

void closeWindowsForGood()
{
    isClosingWindows = true;
    QApplication::closeAllWindows();
    isClosingWindows = false;
}

bool isProgramEnding()
{
    return isClosingWindows;
}
