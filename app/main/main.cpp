#include <QApplication>
#include <cstdio>
#include <cstdlib>

#include "app/core/diskthreads.h"
#include "app/main/filearguments.h"
#include "app/main/startup.h"
#include "app/main/window/convertdialog.h"
#include "app/main/window/dlgconvert.h"
#include "app/output/mail/clientmail.h"

namespace {

// Without a display Qt aborts, and advises to install the program again.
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

}  // namespace

int main(int argc, char** argv)
{
    const DiskThreadGuard guard;
    Startup::nameProgram();
    QApplication::setDesktopFileName("ravinex");
    QApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    // Lines stay sharp at whole factors; the font makes up the rest.
    QApplication::setHighDpiScaleFactorRoundingPolicy(Qt::HighDpiScaleFactorRoundingPolicy::RoundPreferFloor);
    const QtMessageHandler usualHandler = qInstallMessageHandler(endWithoutDisplay);
    QApplication application(argc, argv);
    qInstallMessageHandler(usualHandler);
    const Startup startup(application.arguments());

    ConvertDialog dialog;
    dialog.showDialog();
    dialog.mainWindow()->argMessage(withoutStartOptions(application.arguments().mid(1)));
    startDiskThread(removeOldMailFolders);
    application.exec();
    dialog.saveSettings();
    startup.saveSettings();  // now, for the preview's last action may outlast the user's session
    // The threads of a run that was left behind may never end, and use all that would be destroyed now.
    if (dialog.mainWindow()->isRunning())
        std::_Exit(EXIT_FAILURE);
}
