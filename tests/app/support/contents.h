// readFile and writeFile for QString paths.
#pragma once

#include <QFile>

#include "tests/support/files.h"

inline std::string readFile(const QString& path)
{
    return readFile(QFile::encodeName(path).toStdString());
}

inline void writeFile(const QString& path, const std::string& content)
{
    writeFile(QFile::encodeName(path).toStdString(), content);
}
