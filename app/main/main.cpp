#include <QApplication>
#include <cstdio>
#include <cstdlib>

#include "app/core/diskthreads.h"
#include "app/core/settings/changedsettings.h"
#include "app/main/desktopstyle.h"
#include "app/main/filearguments.h"
#include "app/main/startup.h"
#include "app/main/window/convertdialog.h"
#include "app/main/window/dlgconvert.h"
#include "app/output/mail/clientmail.h"
#include "app/output/waitingfolder.h"
#include "app/platform/endsignals.h"
#include "app/platform/x11forgtk.h"

namespace {

// Without a display, Qt would abort and advise the user to reinstall the program.
void endWithoutDisplay(QtMsgType type, const QMessageLogContext& context, const QString& message)
{
    static bool isDisplayMissing = false;
    isDisplayMissing |= message.startsWith("could not connect to display");
    if (!isDisplayMissing) {
        std::fprintf(stderr, "%s\n", qPrintable(qFormatLogMessage(type, context, message)));
    } else if (type == QtFatalMsg) {
        std::fputs("Ravinex needs a desktop, but there is no display to connect to.\n", stderr);
        std::_Exit(EXIT_FAILURE);
    }
}

bool isInEventLoop = false;

// Qt exits there when the display has gone, as it may at a logout. The threads of a run still use what would
// be destroyed.
void endWithoutCleaning()
{
    if (isInEventLoop)
        std::_Exit(EXIT_FAILURE);
}

}  // namespace

int main(int argc, char** argv)
{
    const DiskThreadGuard guard;
    Startup::nameProgram();
    QApplication::setDesktopFileName("ravinex");
    QApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    // Integer scale factors keep lines sharp; the font size covers the remainder.
    QApplication::setHighDpiScaleFactorRoundingPolicy(Qt::HighDpiScaleFactorRoundingPolicy::RoundPreferFloor);
    const QtMessageHandler usualHandler = qInstallMessageHandler(endWithoutDisplay);
    const X11ForGtk x11ForGtk;
    QApplication application(argc, argv);
    x11ForGtk.end();
    qInstallMessageHandler(usualHandler);
    QApplication::setStyle(new DesktopStyle);
    const Startup startup(application.arguments());

    ConvertDialog dialog;
    dialog.showDialog();
    ChangedSettings windowSettings([&dialog] { dialog.saveSettings(); });
    dialog.mainWindow()->argMessage(withoutStartOptions(application.arguments().mid(1)));
    startDiskThread(removeOldMailFolders);
    startDiskThread(WaitingFolder::removeAbandoned);
    closeWindowsOnEndSignals();
    closeWindowsOnSessionEnd();
    const auto saveSettings = [&] {
        windowSettings.write();
        startup.saveSettings();
    };
    // The session may end before a run has stopped.
    QObject::connect(&application, &QGuiApplication::commitDataRequest, &dialog, saveSettings);
    std::atexit(endWithoutCleaning);
    isInEventLoop = true;
    application.exec();
    isInEventLoop = false;
    saveSettings();  // now, because the program may end without destroying anything
    // The threads of an abandoned run may never finish, and still use the objects that would be destroyed
    // here.
    if (dialog.mainWindow()->isRunning())
        std::_Exit(EXIT_FAILURE);
    if (!dialog.mainWindow()->endPreview()) {  // an action takes long for a large picture
        endDiskThreads();
        std::_Exit(EXIT_SUCCESS);
    }
}
