// Locates the program's resources: beside the executable, or in the share folder of an installation. The
// picture library finds its plug-ins by itself.
#pragma once

#include <QString>

enum ResourceKind {
    resourceBase = 0,
    resourceLanguage = 1,
    resourceThumbs = 2,
    resourceMasks = 3,
    resourceAddOn = 4,
};

QString resourcePath(int kind);  // without a "/" at the end
