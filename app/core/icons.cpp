#include "icons.h"

#include <QDir>

void initIcons()
{
    Q_INIT_RESOURCE(icons);
    QDir::setSearchPaths("ICONS", {":/pexolt/Resources/"});
}
