#include "resourcepath.h"

#include <QCoreApplication>
#include <QFileInfo>

namespace {

// An installed program has its files in folders that it shares a parent with.
QString baseFolder(const char* content, const char* installed)
{
    const QString program = QCoreApplication::applicationDirPath();
    return QFileInfo(program + content).isDir() ? program : program + installed;
}

}  // namespace

QString resourcePath(int kind)
{
    static const char* const folders[] = {"", "/language", "/AddOn/Thumbs", "/AddOn/Masks", "/AddOn"};
    const bool isKnown = kind > resourceBase && kind <= resourceAddOn;
    return baseFolder("/language", "/../share/ravinex") + folders[isKnown ? kind : resourceBase];
}

QString pluginPath()
{
    return baseFolder("/Plugins", "/../lib/ravinex") + "/Plugins/";
}
