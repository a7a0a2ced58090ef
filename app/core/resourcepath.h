// Where the program's own files lie: beside the program, or in the share folder it was installed with. The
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
