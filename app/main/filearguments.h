// The files and folders named on the command line. All returned paths are absolute, except an output folder
// given as a bare name, which is relative to each source's folder.
#pragma once

#include <QStringList>

struct FileArguments {
    QStringList paths;          // of files and folders
    bool onlyPictures = false;  // of what is in the folders
};

// Removes the options that start-up has already handled.
QStringList withoutStartOptions(const QStringList& arguments);

// The first argument decides the form: "@" followed by a file with one path per line, or files and folders.
// Blocks on disk access.
FileArguments readFileArguments(const QStringList& arguments);

QString outputArgument(const QStringList& arguments);  // the folder of "-output=FOLDER", or nothing
