// A folder that a driver outside the kernel shows elsewhere, as when a server is opened twice: files have
// other device numbers there.
#pragma once

#include "tests/app/support/runs.h"

class SecondRoad {
public:
    SecondRoad(const QString& folder, const QString& mount) : m_mount(mount)
    {
        m_isThere = QDir().mkpath(folder) && QDir().mkpath(mount) && runs("bindfs", {folder, mount});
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
