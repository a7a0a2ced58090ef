/*
 * Checks three helpers for files and formats: the listing of pictures in a folder tree, the
 * shortening of long paths and the filter texts that offer formats. The listing works on real
 * files and links, made in the fixture's folder. The filters follow a setting in a store that
 * other code shares, so that test changes it for one call and then takes it out again.
 */
#include "app/core/helper.h"

#include "app/core/files/folderlisting.h"
#include "app/core/formatlists.h"
#include "app/core/settings/generalsettings.h"
#include "app/core/settings/settingsstore.h"
#include "app/core/singleton.h"
#include "libtvk/api/formats.h"
#include "tests/app/support/files.h"

namespace {

class Helpers : public Files {};

TEST_F(Helpers, ListPicturesOfAllFolders)
{
    QDir(path("")).mkpath("top/b/d");
    QDir(path("")).mkpath("elsewhere");
    const QDir top(path("top"));
    for (const char* const name : {"top/Z.jpg", "top/a.jpg", "top/readme.txt", "top/.hidden.jpg",
                                   "top/b/c.png", "top/b/d/e.jpg", "elsewhere/f.jpg"})
        write(name, "");
    // Links that lead back into the tree are not followed, or the first would go round in circles
    // and e.jpg would come twice; the one that leads elsewhere is. Files come before subfolders,
    // sorted without regard to case.
    QFile::link(top.path(), top.filePath("b/back"));
    QFile::link(top.filePath("b/d"), top.filePath("a link"));
    QFile::link(path("elsewhere"), top.filePath("b/link"));
    QStringList found;
    for (const QString& file : listFolderFiles(top.path()))
        found += top.relativeFilePath(file);
    EXPECT_EQ(found.join(' ').toStdString(), "a.jpg Z.jpg b/c.png b/d/e.jpg b/link/f.jpg");
}

TEST_F(Helpers, ShortenLongPaths)
{
    const QString path = "/aaaa/bbbb/cccc/dddd/eeee/ffff";
    EXPECT_EQ(Helper::elide(path, 20).toStdString(), "aaaa/bbbb/.../eeee/ffff/");
    EXPECT_EQ(Helper::elide(path, 40), path);
    // One long name has no folders in between to leave out, so all 51 characters stay.
    EXPECT_EQ(Helper::elide("/" + QString(50, 'a'), 20), "/" + QString(50, 'a'));
}

TEST_F(Helpers, OfferTheWantedFormats)
{
    QSettings& store = MySingleton<GeneralSettings>::instance().store();
    store.setValue("General/formats", QStringList{"png", "jpeg"});
    FormatFilters filters;
    const QStringList few = getFormatFilter(filters, true).split(";;");
    // Removed before the ASSERT, which leaves the test on failure and would keep the setting for
    // later tests.
    store.remove("General/formats");
    ASSERT_EQ(few.size(), 2);
    EXPECT_TRUE(few[0].startsWith("JPG - JPEG / JFIF (*.jpg *.jpeg ")) << few[0].toStdString();
    EXPECT_EQ(filters[few[1]], tvkFormatGetIndex("png"));

    const QStringList all = getFormatFilter(filters, true).split(";;");
    EXPECT_EQ(filters[all[0]], tvkFormatGetIndex("bmp"));
    EXPECT_EQ(filters[all[1]], tvkFormatGetIndex("jpeg"));
    EXPECT_EQ(all.count(all[1]), 2);  // again at its place among all
}

}  // namespace
