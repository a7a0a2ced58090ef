#include "libtvk/core/process/confinement.h"

#include <fcntl.h>
#include <linux/landlock.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cstdlib>

namespace {

// Older headers lack the rights of Landlock ABI 2 and 3.
const uint64_t firstRights = (uint64_t(LANDLOCK_ACCESS_FS_MAKE_SYM) << 1) - 1, moving = 1 << 13,
               truncating = 1 << 14;

const uint64_t reading =
    LANDLOCK_ACCESS_FS_EXECUTE | LANDLOCK_ACCESS_FS_READ_FILE | LANDLOCK_ACCESS_FS_READ_DIR;
// No links: what the program leaves in its folder is read with the user's rights.
const uint64_t writing = LANDLOCK_ACCESS_FS_WRITE_FILE | LANDLOCK_ACCESS_FS_MAKE_REG |
                         LANDLOCK_ACCESS_FS_MAKE_DIR | LANDLOCK_ACCESS_FS_REMOVE_FILE |
                         LANDLOCK_ACCESS_FS_REMOVE_DIR | truncating;
const uint64_t rightsOfFiles =
    LANDLOCK_ACCESS_FS_EXECUTE | LANDLOCK_ACCESS_FS_READ_FILE | LANDLOCK_ACCESS_FS_WRITE_FILE | truncating;

// clang-format off
const char* const systemPlaces[] = {
    "/usr", "/bin", "/lib", "/lib32", "/lib64", "/etc", "/opt", "/nix/store", "/gnu/store",
    "/proc", "/sys", "/dev/urandom", "/dev/zero",
    "/var/lib/ghostscript", "/var/cache/fontconfig",
};
// clang-format on

// Where the user keeps fonts, and their configuration and caches.
const struct {
    const char *variable, *usually, *below;
} fontPlaces[] = {
    {"HOME", "", "/.fonts"},
    {"HOME", "", "/.fonts.conf"},
    {"XDG_DATA_HOME", "/.local/share", "/fonts"},
    {"XDG_CONFIG_HOME", "/.config", "/fontconfig"},
    {"XDG_CACHE_HOME", "/.cache", "/fontconfig"},
};

// Below 1 without Landlock.
long kernelVersion()
{
    return syscall(SYS_landlock_create_ruleset, nullptr, 0, LANDLOCK_CREATE_RULESET_VERSION);
}

}  // namespace

bool tvkCanConfine()
{
    return kernelVersion() >= 1;
}

Confinement::Confinement()
{
    const long version = kernelVersion();
    if (version < 1)
        return;
    m_known = firstRights | (version >= 2 ? moving : 0) | (version >= 3 ? truncating : 0);
    landlock_ruleset_attr withheld = {};
    withheld.handled_access_fs = m_known;
    m_rules = int(syscall(SYS_landlock_create_ruleset, &withheld, sizeof withheld, 0));

    allowWriting("/dev/null");
    for (const char* const place : systemPlaces)
        allowReading(place);
    const char* const home = getenv("HOME");
    for (const auto& place : fontPlaces) {
        if (const char* const chosen = getenv(place.variable))
            allowReading(std::string(chosen) + place.below);
        else if (home)
            allowReading(std::string(home) + place.usually + place.below);
    }
}

Confinement::~Confinement()
{
    if (m_rules >= 0)
        close(m_rules);
}

void Confinement::allowReading(const std::string& path) const
{
    allow(path, reading);
}

void Confinement::allowReading(int openFile) const
{
    allow(openFile, LANDLOCK_ACCESS_FS_READ_FILE);
}

void Confinement::allowWriting(const std::string& path) const
{
    allow(path, reading | writing);
}

void Confinement::allowMoving(const std::string& path) const
{
    allow(path, reading | writing | moving);
}

void Confinement::allow(const std::string& path, uint64_t rights) const
{
    const int file = open(path.c_str(), O_PATH | O_CLOEXEC);
    if (file < 0)
        return;
    allow(file, rights);
    close(file);
}

void Confinement::allow(int openFile, uint64_t rights) const
{
    struct stat facts;
    if (m_rules < 0 || fstat(openFile, &facts))
        return;
    const landlock_path_beneath_attr rule = {
        rights & (S_ISDIR(facts.st_mode) ? m_known : m_known & rightsOfFiles), openFile};
    syscall(SYS_landlock_add_rule, m_rules, LANDLOCK_RULE_PATH_BENEATH, &rule, 0);
}

bool Confinement::enter() const
{
    return !m_known ||
           (!prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) && !syscall(SYS_landlock_restrict_self, m_rules, 0));
}
