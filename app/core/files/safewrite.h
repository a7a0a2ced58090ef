// The library's SafeFile with QString paths.
//
//     SafeWrite output;                      // one for each thread serves a whole run
//     output.begin(path);
//     short result = TVK::save(output, bitmap, params);
//     if (!result)
//         result = output.commit(SafeWrite::Keep);
#pragma once

#include <QString>
#include <functional>

#include "libtvk/core/io/safefile.h"

class QIODevice;

class SafeWrite : public SafeFile {
public:
    bool begin(const QString& target);
    bool rename(const QString& target);

    QString target() const { return m_target; }
    QString path() const;
    QString replacedFile() const;
    // The name that represents the output if its writer created other files instead of the requested one.
    QString leadingName() const;

private:
    QString m_target;
};

// Writes a file atomically through a QIODevice. On failure an existing file is left unchanged.
bool writeSafely(const QString& path, const std::function<bool(QIODevice& file)>& write);
