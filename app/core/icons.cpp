#include "app/core/icons.h"

#include <QCoreApplication>
#include <QDir>

void initIcons()
{
    Q_INIT_RESOURCE(icons);
    QCoreApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);  // or scaled screens show them blurred
    QDir::setSearchPaths("ICONS", {":/pexolt/Resources/"});
}
