// What a list shows of its files, gives to drags and hands to its users.
#include <QMimeData>
#include <QMimeDatabase>

#include "app/filelist/model/itemselection.h"
#include "app/filelist/model/itemselectionmodel.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "tests/app/filelist/files.h"
#include "tests/support/exifcamera.h"

namespace {

typedef ItemViewSettings View;

class Cells : public Files {
protected:
    // Rows keep the order in which they were given, so a test can name a file by its row: after
    // fill(), 0 is the folder, 1 the photo and 2 the text.
    Cells() { m_settings.sort = View::Unsorted; }

    std::string text(int row, int column) const
    {
        return m_model.index(row, column).data().toString().toStdString();
    }

    // A folder, a photo and a text; the text is tagged.
    void fill()
    {
        QDir().mkpath(path("folder"));
        // The Exif block goes into segment 0xe1 and the comment into 0xfe. The picture is stored
        // 400 wide and 300 high, but the Exif data turn it upright, so the columns tell 300x400.
        write("photo.jpg", makeJpeg({400, 300, 128, 3, {{0xe1, Camera(true).block()}, {0xfe, "sunny"}}}));
        write("text.txt", std::string(2000, 'x'));
        m_model.setFileList({path("folder"), path("photo.jpg"), path("text.txt")}, {});
        load(m_model);
        m_model.setData(m_model.index(2, View::Tag), Qt::Checked, Qt::CheckStateRole);
    }

    // The selection is given a pointer to the model, so the model comes first: it is made before
    // the selection and destroyed after it.
    ItemModel m_model{nullptr, &m_settings};
    ItemSelectionModel m_selection{&m_model};
};

TEST_F(Cells, ShowFacts)
{
    fill();
    // The words for a text file depend on the system's MIME database and language, so they are
    // asked for instead of written down.
    const QString systemWords = QMimeDatabase().mimeTypeForName("text/plain").comment();
    // At 180 dots per inch, 300x400 pixels print as 300/180 = 1.67 by 400/180 = 2.22 inches, and
    // 2000 bytes are 2000/1024 = 1.95 KiB. The ratio names the longer side first, even for an
    // upright picture.
    const struct {
        int column;
        std::string photo, text;
    } cases[] = {
        {View::Name, "photo.jpg", "text.txt"},
        {View::Number, "1", "2"},
        {View::Size, "", "1.95 KiB"},
        {View::Properties, "300x400,16M", ""},
        {View::PrintSize, "1.67x2.22 inches", ""},
        {View::Type, "JPEG TrueColor (v1.1)", systemWords.toStdString()},
        {View::Comment, "sunny", ""},
        {View::Ratio, "4:3", ""},
        {View::Width, "300", ""},
        {View::Dpi, "180", ""},
        {View::Extension, "jpg", "txt"},
        {View::ExifMaker, "Canon", ""},
        {View::ExifIso, "400", ""},
        {View::ExifShutterSpeed, "1/120", ""},
        {View::ExifFocalLength, "4.5", ""},
        {View::ExifAperture, "F4.0", ""},
        {View::Tag, "", ""},
    };
    for (const auto& example : cases) {
        // An empty photo means that nothing is compared, as for its size, which depends on the
        // encoder. An empty text is a real expectation: that cell must be blank.
        if (!example.photo.empty()) {
            EXPECT_EQ(text(1, example.column), example.photo) << example.column;
        }
        EXPECT_EQ(text(2, example.column), example.text) << example.column;
    }
    EXPECT_EQ(text(0, View::Type), "Directory");
    EXPECT_EQ(m_model.headerData(View::ExifDateModified, Qt::Horizontal).toString(), "EXIF Date Modified");
    EXPECT_EQ(m_model.index(2, View::Tag).data(Qt::CheckStateRole).toInt(), Qt::Checked);
}

TEST_F(Cells, ShowAndFindIptcTexts)
{
    const std::pair<char, std::string> datasets[] = {
        {25, "b"}, {25, "B"}, {25, "a"}, {90, "Bergen"}, {120, "At the sea"}};
    std::string record;
    // A dataset is 0x1c, the record number 2, its own number and a length of two bytes, high byte
    // first, then the value: Bergen starts with 1c 02 5a 00 06. The high byte is fixed at 0, so a
    // value must stay below 256 bytes.
    for (const auto& [dataset, value] : datasets)
        record += std::string{0x1c, 2, dataset, 0, char(value.size())} + value;
    // The length is given because the literal holds zero bytes. Its last three zeros are the upper
    // bytes of a four-byte size; the lowest is added below and is 44 here, so the record must stay
    // below 256 bytes too.
    const std::string head("Photoshop 3.0\0008BIM\4\4\0\0\0\0\0", 25);
    write("photo.jpg", makeJpeg({8, 8, 128, 3, {{0xed, head + char(record.size()) + record + '\0'}}}));
    add(m_model, "photo.jpg");
    load(m_model);
    // Keywords are sorted by character code, capitals first, whatever their order in the file.
    EXPECT_EQ(text(0, View::IptcKeywords), "B,a,b");
    EXPECT_EQ(text(0, View::IptcCity), "Bergen");
    EXPECT_EQ(text(0, View::IptcCaption), "At the sea");
    EXPECT_EQ(text(0, View::IptcHeadline), "");
    // Patterns ignore case and are matched against one text at a time: ^berg.n$ fits the whole
    // city, while bergen.*sea would have to reach from the city into the caption.
    const std::pair<QString, int> searches[] = {
        {"THE SEA", 1}, {"^berg.n$", 1}, {"bergen.*sea", 0}, {"oslo", 0}};
    for (const auto& [pattern, count] : searches) {
        m_model.setFilter(pattern);
        EXPECT_EQ(m_model.count(), count) << pattern.toStdString();
    }
}

TEST_F(Cells, DescribeFilesInTooltips)
{
    write("a<b>.jpg", makeJpeg({}));
    // The second file is not on the disk, so its tooltip has just the name to start with. Tooltips
    // are rich text, where an unescaped name would be read as tags.
    m_model.setFileList({path("a<b>.jpg"), path("<i>.txt")}, {});
    load(m_model);
    const QString photo = m_model.index(0, 0).data(Qt::ToolTipRole).toString();
    EXPECT_TRUE(photo.startsWith("<b>a&lt;b&gt;</b><br>")) << photo.toStdString();
    const QString text = m_model.index(1, 0).data(Qt::ToolTipRole).toString();
    EXPECT_TRUE(text.startsWith("&lt;i&gt;.txt, ")) << text.toStdString();
}

TEST_F(Cells, GiveTheMeantFiles)
{
    fill();
    // Made before anything is selected: it asks the selection anew at each call.
    const ItemSelection selection(&m_selection);
    m_selection.selectAll();
    EXPECT_EQ(selection.files(ItemSelection::SelectionSelected),
              QStringList({path("photo.jpg"), path("text.txt")}));
    EXPECT_EQ(selection.files(ItemSelection::SelectionSelected | ItemSelection::SelectionFolders).size(), 3);
    EXPECT_EQ(selection.files(ItemSelection::SelectionTagged), QStringList({path("text.txt")}));
    m_selection.selectAll(true);
    EXPECT_FALSE(m_selection.hasSelection());
    m_selection.selectAllImages();
    EXPECT_EQ(selection.itemIndexes(ItemSelection::SelectionSelected), QVector<int>({1}));
    m_selection.invertSelection();
    EXPECT_EQ(m_selection.selectedRows(), QModelIndexList({m_model.index(0, 0), m_model.index(2, 0)}));
}

TEST_F(Cells, FindTheNextFile)
{
    fill();
    const unsigned images = ItemData::FilterImages;
    // getNext() gives null when nothing fits, which becomes -1 here.
    const auto next = [&](ItemSelectionModel::Direction direction, unsigned filter, bool wrap) {
        const ItemData* const item = m_selection.getNext(direction, filter, wrap);
        return item ? item->row : -1;
    };
    m_selection.setCurrentIndex(2);
    EXPECT_EQ(next(ItemSelectionModel::Next, images, false), -1);
    EXPECT_EQ(next(ItemSelectionModel::Next, images, true), 1);
    EXPECT_EQ(next(ItemSelectionModel::Previous, images, false), 1);
    EXPECT_EQ(next(ItemSelectionModel::First, images, false), 1);
    // Wrapping must end after one round when no file fits.
    EXPECT_EQ(next(ItemSelectionModel::Next, ItemData::FilterAudio, true), -1);
    EXPECT_EQ(next(ItemSelectionModel::Random, images | ItemData::FilterFolders, true) / 2, 0);
}

TEST_F(Cells, TravelInDrags)
{
    fill();
    // Two cells of row 2 and one of row 0: a row gives one URL however many of its cells are
    // dragged, in the order of the drag.
    const QModelIndexList dragged = {m_model.index(2, 0), m_model.index(2, 1), m_model.index(0, 0)};
    const std::unique_ptr<QMimeData> data(m_model.mimeData(dragged));
    EXPECT_EQ(data->urls(),
              QList<QUrl>({QUrl::fromLocalFile(path("text.txt")), QUrl::fromLocalFile(path("folder"))}));
    // The second file of the drag is the folder, which is row 0 of the model. With false, no row
    // is looked up.
    EXPECT_EQ(ItemList(&m_model, data.get(), true).indexAt(1), 0);
    EXPECT_EQ(ItemList(&m_model, data.get(), false).indexAt(1), -1);

    // The first line is the verb, in small letters, and a URL follows on each further line.
    // Escapes such as %20 are decoded, and the last line needs no end.
    const struct {
        QByteArray text;
        QStringList names;
    } cases[] = {{"copy\nfile:///a%20b.jpg\nfile:///c.jpg\n", {"/a b.jpg", "/c.jpg"}},
                 {"cut\nfile:///c.jpg", {"/c.jpg"}},
                 {"Copy\nfile:///c.jpg", {}},
                 {"copy", {}}};
    for (const auto& example : cases) {
        QMimeData copied;
        copied.setData("x-special/gnome-copied-files", example.text);
        EXPECT_EQ(ItemList(&m_model, &copied, false).filenameList(), example.names)
            << example.text.constData();
    }
}

}  // namespace
