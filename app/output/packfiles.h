// Packs files into a new zip archive.
#pragma once

#include <QString>
#include <QVector>

class TaskContext;

struct NamedFile {
    QString path;
    QString name;  // in the archive or the mail
};

// An older file of that name is replaced only by a complete archive of all the files. Ask for toDisk when
// their sources are going to be deleted. Answers the reason of a failure, or an empty text.
QString packFiles(const QString& zipPath, const QVector<NamedFile>& files, bool toDisk, TaskContext& task);
