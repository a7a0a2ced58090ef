// Which files show, and in which order.
#include "app/filelist/model/itemselectionmodel.h"
#include "app/filelist/order/itemsort.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "tests/app/filelist/files.h"
#include "tests/support/exifcamera.h"

namespace {

typedef ItemViewSettings View;

// Each name is compared with its right neighbour in both directions, so a comparison that gave the
// same sign for swapped arguments would fail. Names added to the list must keep it strictly
// ascending.
TEST(Names, CompareAsPeopleExpect)
{
    // A run of digits counts as one number, so 2 comes before 10 and 10 before 100. Between equal
    // numbers the one with the leading zero goes first, as img02 before img2. A digit comes before
    // a letter at the same place, hence img100 before imga.
    const char* const sorted[] = {"",           "1.jpg",      "img.jpg",   "img 2.jpg",
                                  "img02.jpg",  "img2.jpg",   "img10.jpg", "img10a.jpg",
                                  "img10b.jpg", "img100.jpg", "imga.jpg"};
    for (size_t i = 0; i + 1 < std::size(sorted); ++i) {
        EXPECT_LT(ItemSort::compareFilename(sorted[i], sorted[i + 1]), 0)
            << sorted[i] << ", " << sorted[i + 1];
        EXPECT_GT(ItemSort::compareFilename(sorted[i + 1], sorted[i]), 0) << sorted[i];
    }
    EXPECT_EQ(ItemSort::compareFilename("IMG1.jpg", "img1.JPG"), 0);
}

// The model works on the settings of the base class, which are built before it and destroyed after
// it. A test may change them between two calls of sort.
class Order : public Files {
protected:
    // Two folders, a text and pictures that differ in all that can be sorted by.
    void writeMixture()
    {
        writeAll("folder10/x folder9/x text");
        write("wide", makeJpeg({40, 10}));
        // This is the one file with an Exif block. The Exif columns can only set it apart, and the
        // other files fall back on the order of their names.
        write("tall.10", makeJpeg({10, 30, 128, 3, {{0xe1, Camera(false).block()}}}));
        // At 20 by 60 it has the same ratio as tall.10 at 10 by 30, so Orientation and Ratio find
        // the two equal and the name decides. In pixels tall.10 has 300, wide 400 and this one
        // 1200, which is the order under Properties.
        write("Tall.9", makeJpeg({20, 60, 128, 3, {}, 1, 1, false, 75, 1, 300}));
        m_model.setFileList(
            {path("text"), path("folder10"), path("wide"), path("Tall.9"), path("folder9"), path("tall.10")},
            {});
        load(m_model);
    }

    ItemModel m_model{nullptr, &m_settings};
};

TEST_F(Order, FollowsEachColumn)
{
    // Folders lead in each row, and only Name turns them round when descending. The text has no
    // dimensions and stays last both ways under Orientation, Properties, PrintSize and Ratio. Ties
    // go by name and turn round with the column: Orientation gives Tall.9 tall.10 ascending, but
    // tall.10 Tall.9 descending. Extensions made of digits compare as numbers, so 9 comes before
    // 10.
    const struct {
        int column;
        std::string ascending, descending;
    } cases[] = {
        {View::Name, "folder9 folder10 Tall.9 tall.10 text wide",
         "folder10 folder9 wide text tall.10 Tall.9"},
        {View::Orientation, "folder9 folder10 Tall.9 tall.10 wide text",
         "folder9 folder10 wide tall.10 Tall.9 text"},
        {View::Size, "folder9 folder10 text wide Tall.9 tall.10",
         "folder9 folder10 tall.10 Tall.9 wide text"},
        {View::Properties, "folder9 folder10 tall.10 wide Tall.9 text",
         "folder9 folder10 Tall.9 wide tall.10 text"},
        {View::PrintSize, "folder9 folder10 wide Tall.9 tall.10 text",
         "folder9 folder10 tall.10 Tall.9 wide text"},
        {View::Ratio, "folder9 folder10 Tall.9 tall.10 wide text",
         "folder9 folder10 wide tall.10 Tall.9 text"},
        {View::Extension, "folder9 folder10 text wide Tall.9 tall.10",
         "folder9 folder10 tall.10 Tall.9 wide text"},
        {View::ExifMaker, "folder9 folder10 tall.10 Tall.9 text wide",
         "folder9 folder10 tall.10 wide text Tall.9"},
        {View::ExifIso, "folder9 folder10 Tall.9 text wide tall.10",
         "folder9 folder10 tall.10 wide text Tall.9"},
        {View::ExifShutterSpeed, "folder9 folder10 tall.10 Tall.9 text wide",
         "folder9 folder10 tall.10 wide text Tall.9"},
        {View::ExifDateTaken, "folder9 folder10 Tall.9 text wide tall.10",
         "folder9 folder10 tall.10 wide text Tall.9"},
    };
    writeMixture();
    for (const auto& example : cases) {
        // The model is not filled anew between the rows. Each sort starts from the order that the
        // last one left, and the result must not depend on it.
        m_model.sort(example.column, Qt::AscendingOrder);
        EXPECT_EQ(names(m_model), example.ascending) << example.column;
        m_model.sort(example.column, Qt::DescendingOrder);
        EXPECT_EQ(names(m_model), example.descending) << example.column;
    }
    // Mixed in, the folders are sorted by name like files. They still lead here because f comes
    // before t.
    m_settings.mixFileFolder = true;
    m_model.sort(View::Name, Qt::AscendingOrder);
    EXPECT_EQ(names(m_model), "folder9 folder10 Tall.9 tall.10 text wide");
}

TEST_F(Order, TakesTheSelectionAlong)
{
    writeMixture();
    ItemSelectionModel selection(&m_model);
    selection.selectFilename(path("wide"));
    selection.select(m_model.index(path("text")), QItemSelectionModel::Select);
    m_model.sort(View::Size, Qt::AscendingOrder);
    // By size the order is folder9, folder10, text, wide, which puts text into row 2 and wide into
    // row 3. The selection has to follow the entries, not the rows they had before.
    EXPECT_EQ(selection.currentIndex(), 3);
    EXPECT_EQ(selection.selectedIndexes(), QModelIndexList({m_model.index(2, 0), m_model.index(3, 0)}));
}

TEST_F(Order, IsKeptInTheFolder)
{
    writeAll("a b c d");
    // The stored order names c twice and an x that does not exist. Only the first c counts and x
    // is passed over, then the unlisted b and d follow by name, which gives c a b d.
    write(".PexoltSort", "Pexolt sort\nc\nx\na\nc\n");
    m_settings.sort = View::CustomOrder;
    // The folder is read while the program goes on, so the names may be compared only after all
    // four files have arrived.
    const auto open = [this] {
        m_model.openFolder(path(), false);
        wait([this] { return m_model.count() == 4; });
    };
    // The file with the order is hidden too. If it were shown, the count would not settle at 4.
    MySingleton<MyThumbSettings>::instance().viewSettings.showHiddenFiles = false;
    open();
    EXPECT_EQ(names(m_model), "c a b d");
    // Puts d before c. The model is then emptied and the folder opened again, so the new order can
    // come only from what was stored in the folder.
    m_model.move({m_model.index(3, 0)}, m_model.index(0, 0));
    m_model.clear();
    open();
    EXPECT_EQ(names(m_model), "d c a b");
    // The first line now differs in one capital letter. The file is no longer taken for a stored
    // order, or c would come first.
    write(".PexoltSort", "pexolt sort\nc\n");
    open();
    EXPECT_EQ(names(m_model), "a b c d");
    MySingleton<MyThumbSettings>::instance().viewSettings.showHiddenFiles = true;
}

TEST_F(Order, LeavesOutWhatTheFilterRejects)
{
    writeAll("folder/x text.txt movie.mp4 song.mp3 bundle.zip page.pdf unknown .hidden.jpg");
    // Only the name says that this is a picture. It counts as an image while extensions decide,
    // and falls under the others once the content does.
    write("false.jpg", "no picture");
    write("true.jpg", makeJpeg({}));
    const struct {
        unsigned filter;
        bool recognizeByExt;
        std::string names;
    } cases[] = {
        {ItemData::FilterImages, true, ".hidden.jpg false.jpg true.jpg"},
        {ItemData::FilterImages, false, "true.jpg"},
        {ItemData::FilterMovies, true, "movie.mp4"},
        {ItemData::FilterMovies | ItemData::FilterFolders, false, "folder movie.mp4"},
        {ItemData::FilterAudio, false, "song.mp3"},
        {ItemData::FilterArchives, false, "bundle.zip"},
        {ItemData::FilterDocuments | ItemData::FilterText, false, "page.pdf text.txt"},
        {ItemData::FilterOthers, false, ".hidden.jpg false.jpg unknown"},
        {ItemData::FilterTaggedOnly, false, "text.txt"},
    };
    View& program = MySingleton<MyThumbSettings>::instance().viewSettings;
    for (const auto& example : cases) {
        // The option belongs to the whole program, so it is set before the row's own model is
        // built and is put back after the loop.
        program.recognizeByExt = example.recognizeByExt;
        ItemModel model(nullptr, &m_settings);
        QStringList paths;
        for (const QFileInfo& file :
             QDir(path()).entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot))
            paths += file.filePath();
        model.setFileList(paths, {});
        load(model);
        model.itemAt(model.searchFilename("text.txt"))->setTagged(true);
        model.setFilter(example.filter);
        EXPECT_EQ(names(model), example.names) << example.filter;
    }
    program.recognizeByExt = true;
}

TEST_F(Order, ShowsWhatMatchesThePattern)
{
    writeAll("a1.jpg b2.JPG c3.png");
    // Gives c3.png a comment. The pattern JUNE finds the file by it, so comments are searched as
    // well as names, and case is ignored.
    write("descript.ion", "c3.png holiday in june\n");
    m_model.setFileList({path("a1.jpg"), path("b2.JPG"), path("c3.png")}, {});
    load(m_model);
    // Patterns are regular expressions. One that cannot be parsed, like the single bracket, shows
    // nothing, while an empty one shows everything.
    const struct {
        QString pattern;
        std::string names;
    } cases[] = {{"jpg", "a1.jpg b2.JPG"},
                 {"^b", "b2.JPG"},
                 {"JUNE", "c3.png"},
                 {"(", ""},
                 {"", "a1.jpg b2.JPG c3.png"}};
    for (const auto& example : cases) {
        m_model.setFilter(example.pattern);
        EXPECT_EQ(names(m_model), example.names) << example.pattern.toStdString();
    }
    // Files that come later are filtered too.
    m_model.setFilter(QString("jpg"));
    writeAll("d.jpg e.png");
    add(m_model, "d.jpg e.png");
    EXPECT_EQ(names(m_model), "a1.jpg b2.JPG d.jpg");
    EXPECT_EQ(m_model.allFiles().size(), 5);
    m_model.setFilter(QString("june"));
    // The file is now listed three times: from the start, by its own path and through its folder.
    // Entries with the same path are not merged.
    m_model.addFileList({path("c3.png"), path()});
    m_model.finishAdding();
    EXPECT_EQ(names(m_model), "c3.png c3.png c3.png");
}

struct Named : ModelFilter {
    Named(int kind, const char* letters) : ModelFilter(kind), letters(letters) {}
    // The name must occur in the letters as a whole, so the filter "cd" accepts both c and d.
    bool check(const ItemData& item) const override { return letters.contains(item.filename()); }

    QString letters;
};

TEST_F(Order, ForgetsAllFiltersButFlagsAndPattern)
{
    // The middle number is the rating and the last one the colour: c has 5 and 2, b has 2 and 2,
    // and a has neither.
    m_model.setFileList({{path("c"), {-1, 5, 2}}, {path("b"), {-1, 2, 2}}, {path("a"), {}}}, {});
    // Mode 0 takes ratings up to the given one, so 3 finds b but not the unrated a. Mode 1 wants
    // the same rating, and mode 2 at least that, so 2 finds b and c. Rating 0 finds the unrated
    // file, and -1 leaves the choice to the colour.
    const struct {
        int rating, mode, colour;
        std::string names;
    } cases[] = {{3, 0, -1, "b"}, {2, 1, -1, "b"},   {2, 2, -1, "b c"},
                 {0, 2, -1, "a"}, {-1, 0, 2, "b c"}, {2, 3, -1, ""}};
    for (const auto& example : cases) {
        m_model.setFilterRatingOrColour(example.rating, example.mode, example.colour);
        EXPECT_EQ(names(m_model), example.names) << example.rating << ' ' << example.mode;
    }
    m_model.setFilterMethod(View::AllFiles);
    EXPECT_EQ(names(m_model), "a b c");

    // The pattern wants a character other than c and so hides the file c. The rating then leaves b
    // alone.
    m_model.setFilter(QString("[^c]"));
    m_model.setFilterRating(3, 1);
    EXPECT_EQ(names(m_model), "b");
    write("d");
    // Adding a file drops the rating filter, so a is back. The pattern stays, and c remains
    // hidden.
    add(m_model, "d");
    EXPECT_EQ(names(m_model), "a b d");

    // Filters of one kind are alternatives, but different kinds must all agree. Kind 1 accepts a,
    // c and d, kind 2 accepts a, b and c, so a and c remain.
    Named filters[] = {{1, "a"}, {1, "cd"}, {2, "abc"}};
    for (Named& filter : filters)
        m_model.addFilter(&filter);
    EXPECT_EQ(names(m_model), "c a");
}

}  // namespace
