// Camera raw files are known by the ends of their names.
#pragma once

#include <QString>

namespace TVK {

extern const char* const s_rawExtList[];  // with their dots, ended by null

bool isRawFile(const QString& path);

}  // namespace TVK
