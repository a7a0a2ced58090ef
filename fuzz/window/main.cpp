// Uses the real window at random, and tells the few steps that lead to a fault. scripts/fuzz-window builds
// and runs it.
//     fuzz-window --search SECONDS PROCESSORS SEED FOLDER    many plays; findings are written to the folder
//     fuzz-window --play SEED COUNT FILE                     random steps, which are noted in the file
//     fuzz-window --repeat FILE                              these steps
#include <QApplication>
#include <QDeadlineTimer>
#include <QMenu>
#include <QMessageBox>
#include <QThread>
#include <QTimer>
#include <cstdio>

#include "app/core/diskthreads.h"
#include "app/core/settings/changedsettings.h"
#include "app/main/hotfolders/hotfolders.h"
#include "app/main/hotfolders/setupwatch.h"
#include "app/main/startup.h"
#include "app/main/window/convertdialog.h"
#include "app/main/window/dlgconvert.h"
#include "fuzz/window/plays.h"
#include "fuzz/window/search.h"
#include "fuzz/window/watchdog.h"
#include "fuzz/window/witness.h"

namespace {

class User {
public:
    typedef std::function<std::optional<Step>()> Source;

    explicit User(const Source& source) : m_source(source) { goOn(0); }

    bool isDone() const { return m_isDone; }

private:
    // The next step is due before this one ends, for that may open a dialog and return only when it is
    // closed.
    void goOn(int pause)
    {
        QTimer::singleShot(pause, &m_context, [this] {
            m_watchdog.pat();
            const int level = QThread::currentThread()->loopLevel();
            if (level <= m_busyLevel)  // a step only handles events, without a dialog
                return goOn(1);
            // No window manager does this when a menu or dialog has closed.
            if (!QApplication::activePopupWidget() && topWindow())
                QApplication::setActiveWindow(topWindow());
            if (!m_runsEnd.hasExpired() && isRunning())
                return goOn(5);
            m_runsEnd = {};
            const std::optional<Step> step = m_isDone ? std::nullopt : m_source();
            m_isDone = !step;
            // Drags go on by themselves, and a menu takes a moment to open the next one.
            const bool takesTime = qobject_cast<QMenu*>(topWindow()) || (step && step->first() == "drag");
            goOn(step && step->first() == "wait" ? step->value(1).toInt() : takesTime ? 10 : 0);
            if (step && step->first() == "finish")
                m_runsEnd.setRemainingTime(5000);
            const int outerLevel = std::exchange(m_busyLevel, level);
            // At the end the window may ask whether files that wait are to stay as they are. Others offer to
            // try again, without end.
            if (!step && qobject_cast<QMessageBox*>(topWindow()) && std::exchange(m_accepts, !m_accepts))
                perform({"accept"});
            perform(step ? *step : Step{"close"});
            m_busyLevel = outerLevel;
        });
    }

    // Nobody has to answer anything.
    static bool isRunning()
    {
        const auto* const dialog = qobject_cast<ConvertDialog*>(topWindow());
        return dialog && dialog->mainWindow()->isRunning();
    }

    const Source m_source;
    QObject m_context;
    Watchdog m_watchdog;
    QDeadlineTimer m_runsEnd;  // the longest wait for it
    int m_busyLevel = 0;       // of the event loop in which a step is being done
    bool m_isDone = false;
    bool m_accepts = true;  // the next box at the end
};

// Like the program itself: after its window is closed, it begins anew with the stored settings.
void use(int& count, char** arguments, const User::Source& source)
{
    const DiskThreadGuard guard;
    Startup::nameProgram();
    QApplication::setStyle("fusion");
    QApplication application(count, arguments);
    const Startup startup(application.arguments());
    // A play lasts seconds.
    HotFolders::usualWaits = {20, 100};
    SetupWatch::waits = {100, 1000, 1000};
    for (User user(source); !user.isDone();) {
        ConvertDialog dialog;
        const Witness witness(*dialog.mainWindow());
        dialog.showDialog();
        ChangedSettings windowSettings([&dialog] { dialog.saveSettings(); });
        dialog.activateWindow();
        application.exec();
        windowSettings.write();
        startup.saveSettings();
        if (dialog.mainWindow()->isRunning())  // the user did not wait for the run, nor does the program
            std::_Exit(0);
    }
}

}  // namespace

// The watchdog's abort shows the stack of the hang. Leaks are for the tests to find, which know those of Qt.
extern "C" const char* __asan_default_options()
{
    return "handle_abort=1:handle_sigill=1:detect_leaks=0:quarantine_size_mb=16:thread_local_quarantine_size_"
           "kb=64";
}

extern "C" const char* __ubsan_default_options()
{
    return "print_stacktrace=1";
}

int main(int count, char** values)
{
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "minimal:enable_fonts");  // the offscreen platform knows no drags
    const QStringList arguments = [&] {
        QStringList texts;
        for (int i = 1; i < count; ++i)
            texts += QString::fromLocal8Bit(values[i]);
        return texts;
    }();
    const QString mode = arguments.value(0);
    const Use play = [&](const User::Source& source) { use(count, values, source); };
    if (mode == "--search" && arguments.size() == 5)
        return search(play, arguments[1].toInt(), arguments[2].toInt(), arguments[3].toUInt(), arguments[4]);
    if (mode == "--play" && arguments.size() == 4)
        return playAtRandom(play, arguments[1].toUInt(), arguments[2].toInt(), arguments[3]);
    if (mode == "--repeat" && arguments.size() == 2)
        return repeatSteps(play, arguments[1]);
    std::fputs("The usage is at the top of fuzz/window/main.cpp.\n", stderr);
    return 2;
}
