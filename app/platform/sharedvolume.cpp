#include "app/platform/sharedvolume.h"

#include <QStorageInfo>
#include <algorithm>

bool isSharedVolume(const QString& folder)
{
    const QByteArray type = QStorageInfo(folder).fileSystemType();
    // "fuse.NAME" is mostly a service such as sshfs; drivers of local disks are called "fuseblk".
    const char* const shared[] = {"nfs",  "cifs", "smb",   "fuse.",    "9p",
                                  "ceph", "afs",  "davfs", "virtiofs", "vboxsf"};
    return type == "fuse" || std::any_of(std::begin(shared), std::end(shared),
                                         [&](const char* name) { return type.startsWith(name); });
}
