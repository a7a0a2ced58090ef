// A folder that a driver outside the kernel shows elsewhere, as when a server is opened twice: files have
// other device numbers there. "mergerfs" shows the union of several, separated by colons.
#pragma once

#include "tests/app/support/runs.h"

class SecondRoad {
public:
    SecondRoad(const QString& folders, const QString& mount, const char* driver = "bindfs") : m_mount(mount)
    {
        for (const QString& folder : folders.split(':') + QStringList(mount))
            QDir().mkpath(folder);
        m_isThere = runs(driver, {folders, mount});
    }
    ~SecondRoad()
    {
        if (m_isThere)
            runs("fusermount", {"-u", "-z", m_mount});
    }
    SecondRoad(const SecondRoad&) = delete;
    SecondRoad& operator=(const SecondRoad&) = delete;

    bool isThere() const { return m_isThere; }  // false where no user may mount anything

private:
    const QString m_mount;
    bool m_isThere;
};
