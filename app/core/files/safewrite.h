// The library's SafeFile under the application's kind of paths.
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
    // The name that stands for the output when its writer has made other files in place of the one asked for.
    QString leadingName() const;

private:
    QString m_target;
};

// The whole of it for what Qt writes. After false a file of that path is as it was.
bool writeSafely(const QString& path, const std::function<bool(QIODevice& file)>& write);
