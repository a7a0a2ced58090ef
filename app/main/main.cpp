#include <QCoreApplication>
#include <cstdio>

#include "../../libtvk/tvk.h"
#include "../core/startup.h"

namespace {

void printFormats()
{
    for (int i = 0; i < tvkCount(); ++i) {
        TVK_FORMATINFO info;
        tvkFormatGetInfo(i, &info);
        printf("%-8s  %c%c  %s\n", info.Name, info.Readable ? 'r' : '-', info.Writable ? 'w' : '-',
               info.Description);
    }
}

}  // namespace

int main(int argc, char** argv)
{
    Startup::nameProgram();
    QCoreApplication application(argc, argv);  // the first window will need a QApplication
    const Startup startup(application.arguments());

    // The list of files and the window belong here, with the event loop.
    printFormats();
}
