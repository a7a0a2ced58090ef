/*
 * Looks on each call for the folders "language" and "AddOn" beside the executable; either one
 * makes that place the base. An unknown kind gives the base itself. Qt needs its application
 * object first.
 */
#include "app/core/resourcepath.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

QString resourcePath(int kind)
{
    static const char* const folders[] = {"", "/language", "/AddOn/Thumbs", "/AddOn/Masks", "/AddOn"};
    const bool isKnown = kind > resourceBase && kind <= resourceAddOn;
    const QString program = QCoreApplication::applicationDirPath();
    const bool isInstalled =
        !QFileInfo(program + "/language").isDir() && !QFileInfo(program + "/AddOn").isDir();
    const QString base = isInstalled ? QDir::cleanPath(program + "/../share/ravinex") : program;
    return base + folders[isKnown ? kind : resourceBase];
}
