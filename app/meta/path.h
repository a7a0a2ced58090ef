// Application-wide helpers to split paths, delete files and format file sizes.
#pragma once

#include <QString>

// The folder keeps its "/": "a/" is all folder, "a" all name. Outputs may be null.
void splitPath(const QString& path, QString* folder, QString* name);
// The extension is what follows the name's last dot, without the dot.
void splitPathname(const QString& path, QString* folder, QString* base, QString* extension);

QString folderOf(const QString& path);     // with its "/"
QString withSlash(const QString& folder);  // appends "/" if missing, even to an empty string

struct PathParts {
    explicit PathParts(const QString& path);

    QString folder, base, extension;
};

const int longestFileName = 255;  // bytes

// Shortens a text to so many bytes of a file name, without cutting a character. It then ends with a checksum,
// so that texts which differ only in their lost part still give two names.
QString shortened(const QString& text, int mostBytes);

// Whether the name is valid as a file's new name.
bool isFileName(const QString& name);

// Returns the result of unlink(): 0 on success.
int removeFile(const QString& path);

void formatFileSize(qint64 size, QString& number, QString& unit);
QString fileSizeText(qint64 size);  // "1.50 MiB"
