// Files come into a list and go from it.
#include "files.h"

namespace {

class Lists : public Files {};

TEST_F(Lists, AddFilesAndFolderTrees)
{
    writeAll("one.png tree/b.jpg tree/A.jpg tree/a/z.jpg tree/.hidden.jpg tree/.git/c.jpg");
    ASSERT_TRUE(QFile::link(path("tree"), path("tree/a/loop")));
    ItemModel model(nullptr, &m_settings);
    m_settings.sort = ItemViewSettings::Unsorted;
    add(model, "one.png missing.png tree one.png");
    EXPECT_EQ(names(model), "one.png tree/a/z.jpg tree/A.jpg tree/b.jpg one.png");
}

}  // namespace
