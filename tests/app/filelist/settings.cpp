// The options of the lists in the settings store.
#include <gtest/gtest.h>

#include <QSettings>
#include <QTemporaryDir>

#include "app/filelist/settings/mythumbsettings.h"
#include "app/meta/options.h"

namespace {

TEST(ListSettings, ComeBackAsTheyWereWritten)
{
    const QTemporaryDir folder;
    QSettings store(folder.filePath("store.ini"), QSettings::IniFormat);
    MyThumbSettings settings;
    settings.viewSettings.sort = ItemViewSettings::CustomOrder;
    settings.viewSettings.custom2Ext = QStringList({"a", "b"});
    settings.openAction[6] = 5;
    settings.folderColor3 = QColor(1, 2, 3);
    settings.metadata.sidecarMovie = false;
    settings.colorLabels[2].read = QStringList("Jaune");
    settings.colorLabels[9].label = "Snow";
    settings.appearance.thumbLabels = {3, 54};
    settings.appearance.formatColors = {{".JPG", -1, Qt::red, {}}, {"*.tif", -1, {}, Qt::blue}};
    settings.save(store);
    // Forces the values onto the disk, so that the second store reads the file and not something
    // still held in memory.
    store.sync();

    QSettings again(folder.filePath("store.ini"), QSettings::IniFormat);
    MyThumbSettings read;
    read.load(again);
    EXPECT_EQ(read.viewSettings.sort, ItemViewSettings::CustomOrder);
    EXPECT_EQ(read.viewSettings.custom2Ext, QStringList({"a", "b"}));
    EXPECT_EQ(read.openAction[6], 5);
    EXPECT_EQ(read.folderColor3, QColor(1, 2, 3));
    EXPECT_FALSE(read.metadata.sidecarMovie);
    // The names read for a label replace the built-in ones: Jaune now leads to label 2, and Yellow
    // is no longer known and gives 0.
    EXPECT_EQ(read.colourLabelOf("Jaune"), 2);
    EXPECT_EQ(read.colourLabelOf("Yellow"), 0);
    // Loading also fills the global options of the metadata, where the last colour name comes from
    // label 9.
    EXPECT_EQ(metaOptions.colourLabelNames.last(), "Snow");
    EXPECT_EQ(read.appearance.thumbLabels, QVector<int>({3, 54}));
    // The stored pattern *.tif is found by the bare extension in either case. The background was
    // never set and must come back as an invalid colour, not as black.
    EXPECT_EQ(read.appearance.getFileFormatColor("TIF", -1).textColor, QColor(Qt::blue));
    EXPECT_FALSE(read.appearance.getFileFormatColor("tif", -1).backColor.isValid());
}

}  // namespace
