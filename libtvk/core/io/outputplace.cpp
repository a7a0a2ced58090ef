/*
 * Resolves a target to the folder and name where its links end, through a HeldPath if LinkGuard
 * knows the place, otherwise by following links here.
 */
#include "libtvk/core/io/outputplace.h"

#include "libtvk/core/io/heldpath.h"
#include "libtvk/core/io/linkguard.h"

namespace {

namespace fs = std::filesystem;

const int mostLinks = 40;  // the kernel's limit for symbolic links

fs::path withoutLinks(fs::path path)
{
    std::error_code none;
    // A relative link counts from the folder it lies in, while an absolute one replaces the whole
    // path in operator/.
    for (int i = 0; i < mostLinks && fs::is_symlink(fs::symlink_status(path, none)); ++i)
        path = path.parent_path() / fs::read_symlink(path, none);
    return path;
}

}  // namespace

OutputPlace::OutputPlace() = default;
OutputPlace::OutputPlace(OutputPlace&&) noexcept = default;
OutputPlace& OutputPlace::operator=(OutputPlace&&) noexcept = default;
OutputPlace::~OutputPlace() = default;

OutputPlace::OutputPlace(const fs::path& target)
{
    std::error_code none;
    // A bare name such as a.png would otherwise have an empty parent folder.
    const fs::path given = fs::absolute(target, none);
    fs::path place;
    if (const std::string found = LinkGuard::placeOf(given); found.empty()) {
        place = withoutLinks(given);
    } else {
        m_held = std::make_unique<const HeldPath>(found, HeldPath::FollowAll);
        place = m_held->path();
    }
    m_folder = place.parent_path();
    name = place.filename();
}

fs::path OutputPlace::beside(const fs::path& sideFile) const
{
    // Under a held path, a link with the side file's name is not followed.
    return m_held ? m_folder / sideFile : withoutLinks(m_folder / sideFile);
}

bool OutputPlace::sharesFolderWith(const OutputPlace& other) const
{
    return m_held && other.m_held ? m_held->isBeside(*other.m_held) : m_folder == other.m_folder;
}
