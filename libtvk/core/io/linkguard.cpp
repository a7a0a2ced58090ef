/*
 * Keeps a per-thread chain of guards, linked through m_outer, of which only the innermost answers
 * placeOf, so guards must be destroyed in reverse order of creation.
 */
#include "libtvk/core/io/linkguard.h"

#include "libtvk/core/asciitext.h"

namespace {

thread_local const LinkGuard* current = nullptr;

}  // namespace

LinkGuard::LinkGuard(Folders folders) : m_folders(std::move(folders)), m_outer(current)
{
    current = this;
}

LinkGuard::~LinkGuard()
{
    current = m_outer;
}

std::string LinkGuard::placeOf(const std::string& path)
{
    std::string place;
    size_t longest = 0;
    if (!current)
        return place;
    // The longest match wins, so /a/b/ beats /a/, and the rest of the path is appended to its
    // found folder.
    for (const auto& [folder, found] : current->m_folders)
        for (const std::string& name : {folder, found})
            if (name.size() > longest && beginsWith(path, name)) {
                longest = name.size();
                place = found + path.substr(longest);
            }
    return place;
}
