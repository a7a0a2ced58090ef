// Paths and file sizes, as the whole application splits, deletes and shows them.
#pragma once

#include <QString>

// The folder keeps its "/": "a/" is all folder, "a" all name. Outputs may be null.
void splitPath(const QString& path, QString* folder, QString* name);
// The extension is what follows the name's last dot, without the dot.
void splitPathname(const QString& path, QString* folder, QString* base, QString* extension);

QString folderOf(const QString& path);     // with its "/"
QString withSlash(const QString& folder);  // ends in "/"; so does an empty one

struct PathParts {
    explicit PathParts(const QString& path);

    QString folder, base, extension;
};

// Whether a file may be renamed so.
bool isFileName(const QString& name);

// The system's answer, 0 when done.
int removeFile(const QString& path);

void formatFileSize(qint64 size, QString& number, QString& unit);
QString fileSizeText(qint64 size);  // "1.50 MiB"
