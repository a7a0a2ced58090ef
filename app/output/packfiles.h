// Packs files into a new zip archive.
#pragma once

#include <QString>
#include <QVector>

class TaskContext;

struct NamedFile {
    QString path;
    QString name;  // in the archive or the mail
};

// An existing file is replaced only by a complete archive. Set toDisk (sync to disk) if the sources are going
// to be deleted. Returns the error message, or an empty string on success.
QString packFiles(const QString& zipPath, const QVector<NamedFile>& files, bool toDisk, TaskContext& task);

// What to tell when that could not be written, for a result code.
QString unwrittenText(const QString& zipPath, short reason);
