#include "app/platform/userfolder.h"

#include <QDir>

QString userConfigFolder()
{
    const QDir home = QDir::home();
    const QString configured = QFile::decodeName(qgetenv("XDG_CONFIG_HOME"));

    QString folder = home.filePath(".ravinex");
    if (!QFileInfo::exists(folder)) {
        if (QDir::isAbsolutePath(configured))
            folder = configured + "/ravinex";
        else if (home.exists(".config"))
            folder = home.filePath(".config/ravinex");
    }
    QDir().mkpath(folder);
    return folder + '/';
}
