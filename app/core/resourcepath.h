// Where the program's own files lie: beside the program, or in the share and lib folders it was installed
// with.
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
QString pluginPath();            // of the picture library's plug-ins, with a "/" at the end
