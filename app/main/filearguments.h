// What the command line asks the window to open. All paths that come out are absolute, but for an output
// folder that is a bare name: that one lies beside the sources.
#pragma once

#include <QStringList>

struct FileArguments {
    QStringList files;      // and folders
    QString pictureFolder;  // of which only the pictures are wanted
};

// Without those that the start of the program has answered.
QStringList withoutStartOptions(const QStringList& arguments);

// The first argument decides: "@" and a file with a path on each line, a folder, or a list of files. Waits
// for the disk.
FileArguments readFileArguments(const QStringList& arguments);

QString outputArgument(const QStringList& arguments);  // the folder of "-output=FOLDER", or nothing
