#pragma once

#include <QString>

// Whether a folder lies on another computer, which can change it without this one being told.
bool isSharedVolume(const QString& folder);
