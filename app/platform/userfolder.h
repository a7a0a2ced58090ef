// The folder of the user's own settings.
#pragma once

#include <QString>

QString userConfigFolder();  // ends with "/"
