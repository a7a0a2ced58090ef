// The stored list of hot folders.
#pragma once

#include <QStringList>
#include <QVector>

const char* const hotFolderGroup = "HotFolder";

struct HotFolder {
    QString path;
    bool isRecursive;          // the folders directly inside count too, not those below them
    QStringList waiting = {};  // files that the last session has left, and that are still new
};

struct HotFolderSettings {
    static HotFolderSettings load();
    void save() const;
    static QStringList extensionsIn(const QString& text);  // between blanks or commas
    static void saveWaiting(const QStringList& files);
    static QStringList takeWaiting();  // once

    QVector<HotFolder> folders;
    QStringList extensions;  // without the dot; none for every file
};
