#include "app/core/resourcepath.h"

#include <QCoreApplication>
#include <QFileInfo>

QString resourcePath(int kind)
{
    static const char* const folders[] = {"", "/language", "/AddOn/Thumbs", "/AddOn/Masks", "/AddOn"};
    const bool isKnown = kind > resourceBase && kind <= resourceAddOn;
    const QString program = QCoreApplication::applicationDirPath();
    const bool isInstalled = !QFileInfo(program + "/language").isDir();
    return program + (isInstalled ? "/../share/ravinex" : "") + folders[isKnown ? kind : resourceBase];
}
