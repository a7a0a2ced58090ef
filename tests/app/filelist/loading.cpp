// What the background brings into a list.
#include <sys/stat.h>

#include <QCryptographicHash>
#include <QImage>
#include <QStandardPaths>
#include <QUrl>
#include <random>

#include "app/core/bridge/qtimage.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "libtvk/core/exif/exif.h"
#include "tests/app/filelist/files.h"
#include "tests/support/exifcamera.h"

namespace {

class Loading : public Files {
protected:
    Loading() { m_settings.sort = ItemViewSettings::Unsorted; }
    // The setting belongs to the whole program and would otherwise reach the tests that follow.
    ~Loading() override { onTheFly(false); }

    static void onTheFly(bool on) { MySingleton<MyThumbSettings>::instance().viewSettings.onTheFly = on; }

    // Counts the rows that hold an image at this moment. The loader works in the background, so
    // tests mostly wait for a number.
    int thumbnails() const
    {
        int count = 0;
        for (const ItemData* const item : m_model.visibleItems())
            count += item->getImage() != nullptr;
        return count;
    }

    ItemModel m_model{nullptr, &m_settings};
};

std::string packet(const char* properties)
{
    // The properties become attributes of the description. They may declare further namespaces, as
    // the test of the upright size does.
    return std::string(
               "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
               "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description rdf:about='' "
               "xmlns:xmp='http://ns.adobe.com/xap/1.0/' ") +
           properties + "/></rdf:RDF></x:xmpmeta>";
}

TEST_F(Loading, TellsWhatACameraWrote)
{
    const Camera camera(false);
    write("photo.jpg",
          makeJpeg({400, 300, 128, 3, {{0xe1, camera.block()}}}));  // stored lying, taken upright
    // A sidecar is found by the name of the photo with another extension. The rating 7 is beyond
    // the scale and has to come out as 5.
    write("photo.xmp", packet("xmp:Rating='7' xmp:Label='Green'"));
    // The facts must be the same whether or not a thumbnail is made along with them.
    for (const bool withThumbnail : {false, true}) {
        ItemModel model(nullptr, &m_settings);
        model.setLoadThumbnail(withThumbnail);
        add(model, "photo.jpg");
        load(model);
        const ItemData& item = *model.itemAt(0);
        int width = 0, height = 0, bits = 0;
        EXPECT_TRUE(item.pictureInfo(width, height, bits));
        EXPECT_EQ(width, 300);
        EXPECT_EQ(height, 400);
        // Three components of 8 bits each.
        EXPECT_EQ(bits, 24);
        EXPECT_EQ(item.getEXIFDateTaken(), QDateTime(QDate(2003, 12, 14), QTime(12, 1, 44)));
        EXPECT_EQ(item.exifModel(), "Canon PowerShot S40");
        EXPECT_EQ(item.exifShutterSpeed(), "1/120");
        EXPECT_TRUE(item.hasGPS() && item.hasEXIF() && item.hasXMP() && item.hasSidecar() && !item.hasICC());
        EXPECT_EQ(item.rating(), 5);
        EXPECT_EQ(item.colourLabel(), 3);
        ASSERT_EQ(item.getImage() != nullptr, withThumbnail);
        if (withThumbnail) {
            // The upright 300x400 is fitted into 96x96: the height becomes 96 and the width 300 *
            // 96 / 400 = 72.
            EXPECT_EQ(item.getImage()->size(), QSize(72, 96));
        }
        // A long list must not hold the camera's thumbnails and notes.
        EXPECT_LT(item.picture()->exif.size(), int(camera.block().size()) / 2);
    }
}

TEST_F(Loading, MakesThumbnailsOnlyForTheScreen)
{
    onTheFly(true);
    QString all;
    for (int i = 0; i < 300; ++i) {
        write(QString::number(i), makeJpeg({}));
        all += QString(i ? " %1" : "%1").arg(i);
    }
    add(m_model, all);
    // The view starts at the top and jumps away right after the loader has started, as in a quick
    // scroll. The loader must turn to the new rows and not work through the old ones.
    m_model.setFirstVisualItem(0, 9, 0);
    m_model.setUseThread(true, 0);
    m_model.setFirstVisualItem(100, 119, 110);
    load(m_model);
    EXPECT_TRUE(m_model.itemAt(110)->getImage() && m_model.itemAt(119)->getImage());
    // Rows 100 to 119, and none of those that were in view before.
    EXPECT_EQ(thumbnails(), 20);
    // Without a thumbnail, a row still gets the facts of its picture.
    for (const ItemData* const item : m_model.visibleItems())
        EXPECT_TRUE(item->isPicture()) << item->filename().toStdString();

    // The range reaches past the last row, 299, so ten rows are new. The twenty earlier images
    // stay, which makes thirty.
    m_model.setFirstVisualItem(290, 305, -1);
    wait([&] { return thumbnails() == 30; });
}

TEST_F(Loading, SurvivesWhatIsNoPicture)
{
    write("empty.jpg");
    write("text.jpg", "no picture");
    // The header is there, but the picture data break off.
    write("cut.jpg", makeJpeg({500, 500}).substr(0, 700));
    // Opening a pipe to read waits until somebody writes to it, and nobody does: a loader that
    // tried would hang here.
    ASSERT_EQ(mkfifo(QFile::encodeName(path("pipe.jpg")), 0600), 0);
    m_model.setFileList(
        {path("empty.jpg"), path("text.jpg"), path("cut.jpg"), path("pipe.jpg"), path("missing.jpg")}, {});
    load(m_model);
    // Files that gave nothing count as loaded too; otherwise the loader would never be finished
    // with them.
    for (const ItemData* const item : m_model.visibleItems())
        EXPECT_TRUE(item->isOk() && item->hasLoadedInfo(false)) << item->filename().toStdString();
}

TEST_F(Loading, TakesThumbnailsOfOtherPrograms)
{
    // The content is no picture, so a thumbnail can come from the shared cache alone.
    write("film.odt", "no picture");
    const QString cache =
        QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + "/thumbnails/normal/";
    const QByteArray url = QUrl::fromLocalFile(path("film.odt")).toEncoded();
    // Desktop programs share thumbnails under the MD5 sum of the file's encoded URL. The slightest
    // difference in that URL leads to another name.
    const QString file = cache + QCryptographicHash::hash(url, QCryptographicHash::Md5).toHex() + ".png";
    QDir().mkpath(cache);
    const qint64 changed = QFileInfo(path("film.odt")).lastModified().toSecsSinceEpoch();
    for (const bool isFresh : {false, true}) {
        QImage image(128, 64, QImage::Format_RGB32);
        image.fill(Qt::red);
        // A cached image is valid only for the very time of change that it notes. The stale one is
        // a single second off.
        image.setText("Thumb::MTime", QString::number(changed - !isFresh));
        ASSERT_TRUE(image.save(file));
        ItemModel model(nullptr, &m_settings);
        add(model, "film.odt");
        load(model);
        const QImage* const thumbnail = model.itemAt(0)->getImage();
        ASSERT_EQ(thumbnail != nullptr, isFresh);
        // 128x64 is scaled to fit 96x96, which gives 96x48. A missing image was dealt with above
        // and passes here.
        EXPECT_EQ(thumbnail ? thumbnail->size() : QSize(96, 48), QSize(96, 48));
    }
}

TEST_F(Loading, ShowsFoldersByTheirPictures)
{
    // The list is set anew at each call, so the folder is read again with the files that it has by
    // then.
    const auto colourAt = [this](int x, int y) {
        m_model.setFileList({path("folder")}, {});
        load(m_model);
        const QImage* const image = m_model.itemAt(0)->getImage();
        return image && image->size() == QSize(96, 96) ? image->pixelColor(x, y) : QColor();
    };
    QDir().mkpath(path("folder"));
    // An empty folder shows its plain colour at this point.
    EXPECT_EQ(colourAt(0, 50), MySingleton<MyThumbSettings>::instance().folderColor5);
    write("folder/a.txt", "no picture");
    write("folder/b.jpg", makeJpeg({100, 100, 10}));
    // The one picture, a dark one, covers the left point but not the right one, where the light
    // folder still shows.
    EXPECT_LT(colourAt(25, 30).lightness(), 20);
    EXPECT_GT(colourAt(70, 30).lightness(), 100);
    write("folder/Folder.jpg", makeJpeg({100, 100, 10}));
    // A picture called Folder.jpg is taken as the cover and fills the right point as well.
    EXPECT_LT(colourAt(70, 30).lightness(), 20);

    // The entry itself makes the same picture, and takes no pipe for a cover.
    ASSERT_EQ(mkfifo(QFile::encodeName(path("folder/folder.jpg")), 0600), 0);
    TVK_BITMAP bitmap;
    ASSERT_TRUE(m_model.itemAt(0)->createThumbnailForFolder(96, 96, &bitmap));
    EXPECT_EQ(TVK::toQImage(bitmap, {}), *m_model.itemAt(0)->getImage());
    // The bitmap was filled for the caller, who has to free it.
    tvkFree(&bitmap);
}

TEST_F(Loading, MakesThumbnailsWhenTheyAreWanted)
{
    onTheFly(true);
    write("folder/a.jpg", makeJpeg({300, 300}));
    m_model.setFileList({path("folder/a.jpg"), path("folder")}, {});
    m_model.setUseThread(true, 0);
    // Just the first row is in view when the loader runs; the folder in the second one is left for
    // later.
    m_model.setFirstVisualItem(0, 0, 0);
    load(m_model);
    const auto haveWidth = [this](int width) {
        return thumbnails() == 2 && m_model.itemAt(0)->getImage()->width() == width &&
               m_model.itemAt(1)->getImage()->width() == width;
    };
    // The loader has finished by now, so showing another row has to set it to work again.
    m_model.setFirstVisualItem(0, 1, 0);
    wait([&] { return haveWidth(96); });
    m_model.setThumbnailSize(128, 128);
    // The second size comes before the first can be done. Images of 128 may turn up in between,
    // but 200 must win.
    m_model.setThumbnailSize(200, 200);
    wait([&] { return haveWidth(200); });
}

TEST_F(Loading, TellsTheUprightSizeWithoutAThumbnail)
{
    write("a.jpg", makeJpeg({40, 30}));
    write("a.xmp", packet("xmlns:tiff='http://ns.adobe.com/tiff/1.0/' tiff:Orientation='6'"));
    m_model.setLoadThumbnail(false);
    add(m_model, "a.jpg");
    load(m_model);
    // Orientation 6 means a quarter turn, so the stored 40x30 is shown as 30x40. It is written in
    // the sidecar and must count even when no picture is decoded.
    EXPECT_EQ(m_model.index(0, ItemViewSettings::Width).data().toInt(), 30);
}

// The loader's thread must not care what happens to the list. A run of this under the thread sanitizer tells
// more; its length comes from the environment.
TEST_F(Loading, GoesOnWhileTheListChanges)
{
    onTheFly(true);
    const Camera camera(true);
    QString all;
    // The files are spread over the folders 0, 1 and 2, and their widths run from 60 to 259.
    for (int i = 0; i < 200; ++i) {
        const QString name = QString("%1/%2.jpg").arg(i % 3).arg(i);
        write(name, makeJpeg({60 + i, 40, i, 3, {{0xe1, camera.block()}}}));
        all += (i ? " " : "") + name;
    }
    const QStringList paths = all.split(' ');
    // Without the variable the run takes 300 milliseconds; a value of 5 makes it 5000.
    const qint64 length = qMax(300, qEnvironmentVariableIntValue("RAVINEX_STRESS_SECONDS") * 1000);
    // The fixed seed repeats the same row of random numbers. The timing of the threads still
    // differs from run to run.
    std::mt19937 random(5);
    // Gives 0 to end - 1, and 0 for an empty list, so the calls below also meet a list without
    // rows.
    const auto below = [&](int end) { return int(random() % unsigned(qMax(end, 1))); };
    m_model.setUseThread(true, 0);
    QElapsedTimer time;
    for (time.start(); time.elapsed() < length;) {
        QList<QModelIndex> some;
        // The same row may be drawn more than once, and the model has to bear that.
        for (int i = 0; i < 20; ++i)
            some.append(m_model.index(below(m_model.count()), 0));
        // The numbers run from 0 to 10; the last one falls to the default.
        switch (below(11)) {
            case 0:
                // There is no folder 3, so one call in four adds a path that doesn't exist.
                m_model.addFileList({path(QString::number(below(4)))});
                break;
            case 1:
                m_model.addFileList({path(paths[below(paths.size())])});
                break;
            case 2:
                m_model.removeIndexes(some);
                break;
            case 3:
                m_model.sort(below(ItemViewSettings::ColumnCount), Qt::SortOrder(below(2)));
                break;
            case 4:
                m_model.setFilter(QString::number(below(5)));
                break;
            case 5:
                m_model.setFilter(QString());
                break;
            case 6:
                m_model.setFirstVisualItem(below(200), 200 + below(50), below(200));
                break;
            case 7:
                m_model.move(some, m_model.index(below(m_model.count()), 0));
                break;
            case 8:
                m_model.rebuildThumbnails({below(m_model.count())});
                break;
            case 9:
                // Adding whole folders makes the list grow quickly; clearing it above 3000 entries
                // keeps the run short.
                if (below(20) == 0 || m_model.allFiles().size() > 3000)
                    m_model.clear();
                break;
            default:
                m_model.setThumbnailSize(64 + below(64), 64);
        }
        // Lets what the loader has sent reach the list between two changes.
        QCoreApplication::processEvents(QEventLoop::AllEvents, below(20));
    }
    // The list is brought to rest before it is judged: all rows visible, all files added, and the
    // thread at its end.
    m_model.setFilter(QString());
    m_model.finishAdding();
    m_model.setFirstVisualItem(0, 20, 0);
    wait([this] { return !m_model.threadRunning(); });
    for (int row = 0; row < m_model.count(); ++row) {
        // Each entry knows its own row, and after all the moves and removals that must still be
        // its place in the list.
        ASSERT_EQ(m_model.itemAt(row)->row, row);
        ASSERT_TRUE(m_model.itemAt(row)->isPicture()) << row;
    }
}

}  // namespace
