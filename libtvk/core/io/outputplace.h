// Where an output goes: the folder and the name that its path's links lead to. In folders that others may
// write to (LinkGuard), nobody can turn it elsewhere while it is used.
#pragma once

#include <filesystem>
#include <memory>

class HeldPath;

class OutputPlace {
public:
    OutputPlace();
    explicit OutputPlace(const std::filesystem::path& target);
    OutputPlace(OutputPlace&&) noexcept;
    OutputPlace& operator=(OutputPlace&&) noexcept;
    ~OutputPlace();

    // For functions that take a path, in this process and for as long as this object lives.
    const std::filesystem::path& folder() const { return m_folder; }
    std::filesystem::path path() const { return m_folder / name; }
    // Where a side file of this name goes.
    std::filesystem::path beside(const std::filesystem::path& sideFile) const;
    bool sharesFolderWith(const OutputPlace& other) const;

    std::filesystem::path name;

private:
    std::unique_ptr<const HeldPath> m_held;  // if others could turn the path elsewhere
    std::filesystem::path m_folder;
};
