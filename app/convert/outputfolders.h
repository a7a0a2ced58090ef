// Makes the folders for outputs, but none that was there before. When a network share is lost, such a folder
// would be made on the computer's own disk, and be hidden below the share later. Later runs of the program
// get no folder there either, until the share is back.
#pragma once

#include <sys/types.h>

#include <QHash>
#include <QString>

class OutputFolders {
public:
    // Notes where the folder is, or the nearest one above it if it is still to be made.
    void remember(const QString& folder);
    // Returns an error code if the folder cannot be made, or if it or a folder above it is no longer where it
    // was.
    short make(const QString& folder);

private:
    QHash<QString, dev_t> m_disks;
};
