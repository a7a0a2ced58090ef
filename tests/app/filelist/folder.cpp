// A list that shows a folder or an archive.
#include "app/filelist/settings/mythumbsettings.h"
#include "tests/app/filelist/files.h"

namespace {

class Folder : public Files {
protected:
    void expect(const std::string& expected)
    {
        // The wait gives up after ten seconds; the comparison after it then prints what the list
        // really holds.
        wait([&] { return names(m_model) == expected; });
        EXPECT_EQ(names(m_model), expected);
    }

    ItemModel m_model{nullptr, &m_settings};
};

TEST_F(Folder, FollowsTheDisk)
{
    writeAll("a b c sub/d .git/e");
    EXPECT_FALSE(m_model.openFolder(path("missing"), false));
    ASSERT_TRUE(m_model.openFolder(path(), false));
    expect(".git sub a b c");
    write("b", "longer");
    write("0");
    QFile::remove(path("a"));
    QFile::remove(path("c"));
    m_model.refreshThumbnails();
    // The new file 0 comes last, though its name sorts before b: a refresh appends and leaves the
    // other rows in place.
    expect(".git sub b 0");
    EXPECT_EQ(m_model.itemAt(2)->file().size(), 6);
    ASSERT_TRUE(m_model.openFolder(path(), true));
    // With subfolders, the list is built anew, so 0 is sorted in, and the folders give way to the
    // files in them.
    expect("0 b sub/d .git/e");
}

TEST_F(Folder, TellsOfChangesByItself)
{
    writeAll("a");
    m_model.openFolderAndStartThread(path(), false);
    expect("a");
    write("b");
    // Nobody asks for a refresh here; the started thread has to notice the new file.
    expect("a b");
}

TEST_F(Folder, GetsNumberedFolders)
{
    writeAll("a");
    // Without an open folder there is no place to create one.
    EXPECT_FALSE(m_model.createNewFolder().isValid());
    m_model.openFolder(path(), false);
    expect("a");
    // Made behind the model's back, so the next free number has to be looked up on the disk.
    QDir(path()).mkdir("New Folder 1");
    const QModelIndex index = m_model.createNewFolder();
    EXPECT_EQ(index.data().toString(), "New Folder 2");
    expect("New Folder 2 a New Folder 1");  // what is found later stays at the end
}

// A tar archive of empty files and folders.
std::string tar(const std::vector<std::string>& names)
{
    std::string archive;
    for (const std::string& name : names) {
        std::string head(512, '\0');
        // A header is one block of 512 bytes, and the name has the first 100 of them.
        head.replace(0, name.size(), name);
        head.replace(100, 7, name.back() == '/' ? "0000755" : "0000644");
        head.replace(124, 11, "00000000000");
        head.replace(136, 11, "00000000000");
        // The checksum is taken with its own field full of blanks, and is written over them
        // afterwards.
        head.replace(148, 8, "        ");
        head[156] = name.back() == '/' ? '5' : '0';
        // The literal is split because \000 would be read as a single character.
        head.replace(257, 8,
                     std::string("ustar\0"
                                 "00",
                                 8));
        unsigned sum = 0;
        for (const unsigned char c : head)
            sum += c;
        char text[8];
        snprintf(text, sizeof text, "%06o", sum);
        head.replace(148, 7, std::string(text, 7));
        archive += head;
    }
    // Two empty blocks end the archive.
    return archive + std::string(1024, '\0');
}

TEST_F(Folder, ListsArchives)
{
    write("files.tar", tar({"./", "./a.jpg", "./b/", "./b/c.jpg", "./b/d/", "b\\e.jpg"}));
    write("damaged.zip", "PK\3\4");
    const auto shown = [this] {
        QStringList names;
        for (const ItemData* const item : m_model.visibleItems())
            names += item->filename() + (item->isFolder() ? "/" : "");
        return names.join(' ').toStdString();
    };
    ASSERT_TRUE(m_model.openFolderAndStartThread(path("files.tar"), false));
    wait([&] { return shown() == "b/ a.jpg"; });
    EXPECT_TRUE(m_model.shownFiles().isEmpty());  // they are no files on the disk
    EXPECT_FALSE(m_model.rename(1, "z.jpg"));
    // A relative name leads into the archive that is open.
    ASSERT_TRUE(m_model.openFolder("b", false));
    // The entry with the backslash is listed in b, but under its whole name.
    wait([&] { return shown() == "d/ b\\e.jpg c.jpg"; });
    ASSERT_TRUE(m_model.openFolder(path("damaged.zip"), false));
    wait([&] { return shown().empty(); });
}

}  // namespace
