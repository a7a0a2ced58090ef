// The library's SafeFile under the application's kind of paths.
//
//     SafeWrite output;                      // one for each thread serves a whole run
//     output.begin(path);
//     short result = TVK::save(output, bitmap, params);
//     if (!result)
//         result = output.commit(SafeWrite::Keep);
#pragma once

#include <QString>

#include "libtvk/core/io/safefile.h"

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
