// Recognises camera raw files by their extensions.
#pragma once

#include <QString>

namespace TVK {

extern const char* const s_rawExtList[];  // with their dots, ended by null

bool isRawFile(const QString& path);

}  // namespace TVK
