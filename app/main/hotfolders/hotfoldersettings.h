// The stored list of hot folders.
#pragma once

#include <QStringList>
#include <QVector>

const char* const hotFolderGroup = "HotFolder";

struct HotFolder {
    QString path;
    bool isRecursive;  // the folders directly inside count too, not those below them
};

struct HotFolderSettings {
    static HotFolderSettings load();
    void save() const;
    static QStringList extensionsIn(const QString& text);  // between blanks or commas

    QVector<HotFolder> folders;
    QStringList extensions;  // without the dot; none for every file
};
