// The template language: names of output files, drawn texts, tooltips.
#include <QDateTime>
#include <QFile>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTimer>
#include <QtEndian>

#include "app/meta/iptc/iptchelper.h"
#include "app/meta/options.h"
#include "app/meta/path.h"
#include "app/meta/template/template.h"
#include "app/meta/xmp/xmpmeta.h"
#include "libtvk/api/library.h"
#include "libtvk/core/exif/exif.h"
#include "tests/app/support/application.h"
#include "tests/app/support/contents.h"
#include "tests/support/jpegfile.h"

namespace {

// The metadata of a picture that somebody may have made up.
class Metadata {
public:
    // Fills one list in three steps: ExifBuild starts it, then IPTCCreate and toData work on the
    // same pointer, so the order matters. Several values are hostile on purpose, such as path
    // separators in tag 272 and ".." in IPTC field 90, for the tests of output names and escaping.
    Metadata()
    {
        _tvk_exiftable table = {};
        addText(&table, tvkExifIfd0, 271, "Maker");
        addText(&table, tvkExifIfd0, 272, "../../X/1\\2");
        addText(&table, tvkExifPhoto, 36867, "2024:01:31 09:08:07");
        addRational(&table, tvkExifPhoto, 33434, {{1, 125}});
        addRational(&table, tvkExifPhoto, 33437, {{28, 10}});
        addRational(&table, tvkExifPhoto, 37386, {{50, 1}});
        addText(&table, tvkExifGps, 1, "S");
        // Degrees, minutes and seconds as three fractions: 33 + 51/60 + 36/3600 = 33.86, and the
        // "S" above makes it -33.860000 in the Values test. Likewise 151 + 12/60 gives 151.2.
        addRational(&table, tvkExifGps, 2, {{33, 1}, {51, 1}, {36, 1}});
        addText(&table, tvkExifGps, 3, "E");
        addRational(&table, tvkExifGps, 4, {{151, 1}, {12, 1}, {0, 1}});
        list = ExifBuild(&table);
        // The table is needed only until the list is built. Entries whose value fits inline never
        // get a buffer from add, so this loop relies on their Data being null, which free ignores.
        for (int i = 0; i < table.Count; ++i)
            free(table.Entries[i].Data);
        free(table.Entries);

        IPTC_DATA iptc = {};
        iptc.Utf8 = true;
        IptcHelper::setValue(iptc, 25, "sea;sun", false);
        IptcHelper::setValue(iptc, 90, "..", false);
        IptcHelper::setValue(iptc, 105, "a <b>", false);
        IptcHelper::setValue(iptc, 55, "20231224", false);
        // Not a date on purpose: OutputNames uses it to see what a date token does with text that
        // it cannot parse.
        IptcHelper::setValue(iptc, 30, "a/b", false);
        IPTCCreate(&list, &iptc);
        IPTCFree(&iptc);

        XmpMeta xmp;
        xmp.setRating(3);
        xmp.setTag("dc.title", "Title");
        xmp.toData(list);
    }
    // TemplateData receives only the bare list pointer, so this object must outlive each
    // evaluation that uses it.
    ~Metadata() { tvkFreeMetadata(&list); }

    _tvk_metadatentry* list;

private:
    // Stores up to four bytes inside the entry and longer data in a malloc buffer, which the
    // constructor releases with free. "S" with its terminator takes 2 bytes and stays inline;
    // "Maker" takes 6 and goes to the heap, with Length set.
    static void add(_tvk_exiftable* table, int group, int tag, int type, int count, const QByteArray& data)
    {
        _tvk_exifentry* const entry = MetadataExifEntryNew(table);
        entry->Group = group;
        entry->Tag = uint16_t(tag);
        entry->Type = uint16_t(type);
        entry->Count = count;
        if (data.size() <= 4) {
            memcpy(entry->Value, data.constData(), size_t(data.size()));
            return;
        }
        entry->Length = data.size();
        entry->Data = static_cast<unsigned char*>(malloc(size_t(data.size())));
        memcpy(entry->Data, data.constData(), size_t(data.size()));
    }
    // The terminating null belongs to the value, so both the count and the copied bytes include
    // it: "Maker" counts 6.
    static void addText(_tvk_exiftable* table, int group, int tag, const char* text)
    {
        add(table, group, tag, 2, int(strlen(text)) + 1, QByteArray(text, int(strlen(text)) + 1));
    }
    // The count is the number of fractions, not of bytes: the three parts of a latitude give a
    // count of 3 and 24 bytes of data. Numerator and denominator are written in little-endian
    // order on every machine.
    static void addRational(_tvk_exiftable* table, int group, int tag,
                            std::initializer_list<std::pair<quint32, quint32>> values)
    {
        QByteArray data;
        for (const auto& value : values) {
            quint32 pair[2] = {qToLittleEndian(value.first), qToLittleEndian(value.second)};
            data.append(reinterpret_cast<const char*>(pair), 8);
        }
        add(table, group, tag, 5, int(values.size()), data);
    }
};

// A template and the text it must produce, both UTF-8, since expect turns them into QString.
struct Case {
    const char *tmpl, *expected;
};

// Gives each test a file with known name, size and time, plus ready-made metadata and picture
// facts. The TemplateData points into the metadata and info members, so these stay alive for the
// whole test.
class Templates : public testing::Test {
protected:
    void SetUp() override
    {
        XmpMeta::initStatic();
        metadata = std::make_unique<Metadata>();
        QFile file(path);
        // The flush has to come before setFileTime: bytes still buffered would be written on close
        // and change the modification time again. The size of 1600 gives 1600 / 1024 = 1.5625,
        // hence "1.56 KiB" and the rounded "2" in the Values test.
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(QByteArray(1600, ' ')) == 1600 &&
                    file.flush());
        file.setFileTime(QDateTime(QDate(2023, 7, 4), QTime(15, 6, 7)), QFileDevice::FileModificationTime);
        file.close();
        QFile comments(folder.filePath("descript.ion"));
        ASSERT_TRUE(comments.open(QIODevice::WriteOnly));
        // Each line holds a file name, a space and its note. The Values test reads "Note" back
        // through {Annotation} without setting data.annotation.
        comments.write("img_007.x.jpg Note\n");

        data = TemplateData(path, nullptr);
        data.metadata = metadata->list;
        data.counter = 7;
        info.Width = 640;
        info.Height = 480;
        strcpy(info.Description, "JPEG");
        data.source = &info;
    }
    // Undoes SetUp in reverse, with the metadata released before XmpMeta is shut down. metaOptions
    // is global, so the rating names set by one test would otherwise reach the next.
    void TearDown() override
    {
        metadata.reset();
        metaOptions = {};
        XmpMeta::exitStatic();
    }

    void expect(const std::initializer_list<Case>& cases)
    {
        for (const Case& test : cases) {
            QString result;
            TemplateGetString(test.tmpl, result, folder.path() + "/", "img_007.x.jpg", data);
            EXPECT_EQ(result, QString(test.expected)) << test.tmpl;
        }
    }

    QTemporaryDir folder;
    // Initialised from folder, which therefore has to be declared first.
    QString path = folder.filePath("img_007.x.jpg");
    std::unique_ptr<Metadata> metadata;
    TVK_FILEINFO info = {};
    TemplateData data;
};

// Unknown or malformed tokens stay as typed. A part in double parentheses vanishes when its tokens
// are all empty, as {Comment} is here, and loses only the parentheses when one has a value;
// without any token it is plain text, as in "f((x))". In the date, 185 is the day of the year for
// 4 July: 181 days up to June plus 4.
TEST_F(Templates, Language)
{
    expect({
        {"", ""},
        {"{Filename}_####-#", "img_007.x_0007-7"},
        {"{filename with EXT}|{Filename Number}|{Extension}", "img_007.x.jpg|007|jpg"},
        {"{Unknown #} {Filename [Y]} {open {Filename}", "{Unknown #} {Filename [Y]} {open img_007.x"},
        {"{Modified Date [d.m.y H:M:S, j I p%]}", "04.07.23 15:06:07, 185 03 PM%"},
        {"{Modified Date[Y]}", "2023"},
        {"a((, {Comment}))b((, {EXIF:Make}))c", "ab, Makerc"},
        {"((({Comment})))((({EXIF:Make})))", "(Maker)"},
        {"f((x)) ((", "f((x)) (("},
        {"(({Comment}{Zoom})) ((#))", " 7"},
    });
    // With a negative counter, # is no placeholder: "#ff0000" keeps its sign, and the # in the
    // optional part doesn't count as a value, so that part disappears.
    data.counter = -1;
    expect({{"#ff0000 (({Comment}#))", "#ff0000 "}});
}

TEST_F(Templates, Values)
{
    // The rating is the index into this list, so the XMP rating of 3 shows as "Average".
    metaOptions.ratingNames = QStringList{"Unrated", "Poor", "Fair", "Average"};
    data.zoom = 66.6f;
    // The index counts from zero but is shown from one: 2 of 9 becomes "3/9".
    data.fileIndex = 2;
    data.fileCount = 9;
    data.outputName = "/out/new.name.png";
    expect({
        {"{Size B} {Size KB} {Size}", "1600 2 1.56 KiB"},
        {"{Width}x{Height} {Format}{DstWidth}", "640x480 JPEG"},
        {"{Zoom}% {File index}", "67% 3/9"},
        {"{Output Filename}, {Output Filename With Ext}", "new.name, new.name.png"},
        {"{Annotation}", "Note"},
        {"{EXIF:Date Taken [Y-m-d H:M:S]}", "2024-01-31 09:08:07"},
        {"{EXIF:Exposure Time}s f/{EXIF:F-Number} {EXIF:Focal Length}mm", "1/125s f/2.8 50mm"},
        {"{EXIF:Latitude(f)},{EXIF:Longitude(f)}", "-33.860000,151.200000"},
        {"{EXIF:Latitude} {EXIF:Longitude}", "33\u00b0 51' 36.0\" S 151\u00b0 12' 0.0\" E"},
        {"{EXIF:Location Code}", "4RRH46R2+22"},
        {"{IPTC:Keywords}, {IPTC:Created Date [d.m.Y]}", "sea;sun, 24.12.2023"},
        {"{XMP:dc.title} {xmp:xmp.Rating}{XMP:no.such}", "Title 3"},
        {"{Rating} {Rating (number)}", "Average 3"},
    });
    // IPTC data handed over directly wins field by field: the headline comes from here, while the
    // keywords still come from the picture. A value that looks like a token isn't expanded again.
    IPTC_DATA given = {};
    given.Utf8 = true;
    IptcHelper::setValue(given, 105, "{Filename}", false);
    data.iptc = &given;
    expect({{"{IPTC:Headline} {IPTC:Keywords}", "{Filename} sea;sun"}});
    IPTCFree(&given);
    // The values were just freed, so the pointer has to go before the next template is evaluated.
    data.iptc = nullptr;
    // The low byte is the rating and the next one the colour label: 0x0401 gives rating 1, "Poor",
    // and label 4. It takes precedence over the XMP rating of 3.
    data.ratingAndLabel = 0x0401;
    // Escaping applies to inserted values only, so the <b> written in the template survives while
    // the one in the headline becomes &lt;b&gt;. The annotation flag makes data.annotation replace
    // the note from descript.ion.
    data.flags |= templateEscapeTags | templateIsTagged | templateHasAnnotation;
    data.annotation = "1 < 2";
    expect({
        {"{Rating}, {Color label}, {Tag status}", "Poor, 4, Tagged"},
        {"<b>{IPTC:Headline}</b> {Annotation}", "<b>a &lt;b&gt;</b> 1 &lt; 2"},
    });
}

// Only the user's own text makes folders, and none leads out of the output folder.
TEST_F(Templates, OutputNames)
{
    // Slashes in the template or in a date format make folders, while those inside a value become
    // "-". A value of ".." turns into "_", and empty, "." and ".." parts of the template are
    // dropped. If nothing remains, the name of the picture is used.
    data.dateStyle = templateOutputName;
    expect({
        {"{EXIF:Model}/{Filename}", "..-..-X-1-2/img_007.x"},
        {"{IPTC:City}/{IPTC:City}", "_/_"},
        {"{EXIF:Date taken [Y/m]}/{EXIF:Date taken}", "2024/01/2024-01-31_09-08-07"},
        {"../{Comment}/./a/{Filename}", "a/img_007.x"},
        {"{IPTC:Released Date [Y/m]}{IPTC:Released Date}", "a-b"},
        {"/{Comment}", "img_007.x"},
        {"", "img_007.x"},
    });
    QString result;
    TemplateGetString("{Filename}", result, "/a/", "b\\..\\c.jpg", data);
    EXPECT_EQ(result, "b-..-c");
    // Unlike other values, {Directory} keeps its separators as folders, but loses the leading
    // slash so that the result stays relative.
    TemplateGetString("{Directory}/{Folder name}", result, "", "/a/b/c.jpg", data);
    EXPECT_EQ(result, "a/b/b");
}

// Tokens about the picture's content require reading it, even inside an optional part. Name,
// counter, file date and unknown tokens don't.
TEST_F(Templates, KnowWhetherThePictureIsNeeded)
{
    for (const char* tmpl : {"{width}", "{EXIF:Make}", "{XMP:dc.title}", "{Rating}", "a (({IPTC:City}))"})
        EXPECT_TRUE(TemplateNeedReadInfo(tmpl)) << tmpl;
    for (const char* tmpl : {"", "{Filename}_##", "{Modified Date}", "{Unknown}"})
        EXPECT_FALSE(TemplateNeedReadInfo(tmpl)) << tmpl;
}

TEST_F(Templates, PictureFactsComeFromTheCache)
{
    tvkInitLibraryEx(true);
    const auto write = [&](int width) {
        JpegFile jpeg;
        jpeg.width = width;
        jpeg.markers = {{0xfe, "Caf\xc3\xa9"}};
        writeFile(folder.filePath("a.jpg"), makeJpeg(jpeg));
    };
    TemplateCache cache;
    // A fresh TemplateData without metadata or source, so that the facts have to come from the
    // file or the cache.
    TemplateData cached;
    cached.cache = &cache;
    const auto evaluate = [&](const QString& name) {
        QString result;
        TemplateGetString("{Width} {Comment}", result, "", folder.filePath(name), cached);
        return result;
    };
    write(17);
    EXPECT_EQ(evaluate("a.jpg"), QString("17 Caf\u00e9"));
    // The file changes on disk, yet the same name still answers 17. Asking for another file, here
    // a missing one with empty values, replaces the cached entry, so the next request reads the
    // new width of 18.
    write(18);
    EXPECT_EQ(evaluate("a.jpg"), QString("17 Caf\u00e9"));
    EXPECT_EQ(evaluate("none.jpg"), " ");
    EXPECT_EQ(evaluate("a.jpg"), QString("18 Caf\u00e9"));
    tvkExitLibrary();
}

TEST_F(Templates, Labels)
{
    // Label numbers from 54 on select from this list: 54 is the first entry, 55 the empty second
    // one and 58 the fifth, "{Filename}".
    const QVector<QString> custom = {"{Width}x{Height}", "", "", "", "{Filename}"};
    const struct {
        int label;
        const char* expected;
    } cases[] = {{0, "img_007.x"}, {1, "img_007.x.jpg"}, {3, ""}, {54, "640x480"},
                 {55, ""},         {58, "img_007.x"}};
    for (const auto& test : cases) {
        QString result;
        TemplateGetStringFromIndex(test.label, result, data, custom);
        EXPECT_EQ(result, QString(test.expected)) << test.label;
    }
    // For a folder the whole label is empty; not even the "x" between width and height remains.
    data.flags |= templateIsFolder;
    QString result;
    TemplateGetStringFromIndex(54, result, data, custom);
    EXPECT_EQ(result, "");
}

// Opens the menu, picks an entry and answers all entries by "group/text".
QStringList useMenu(QWidget* edit, unsigned flags, const QString& pick)
{
    QStringList entries;
    // TemplateMenu doesn't return until the menu closes, so the work is queued beforehand and runs
    // in the menu's own event loop. That also keeps the captured references valid.
    QTimer::singleShot(0, [&] {
        auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        for (QAction* group : menu->actions())
            for (QAction* entry : group->menu() ? group->menu()->actions() : QList<QAction*>{group}) {
                // An entry without a submenu is treated as a group of its own and listed by its
                // text alone.
                entries.append(group->menu() ? group->text() + '/' + entry->text() : entry->text());
                if (entries.last() == pick)
                    entry->trigger();
            }
        menu->close();
    });
    TemplateMenu(QPoint(), edit, flags);
    return entries;
}

TEST_F(Templates, Menu)
{
    QWidget window;
    QLineEdit edit("ab", &window);
    QPushButton other(&window);
    // With the cursor between "a" and "b", the two picks must land there one after the other:
    // first "#", then the date token behind it.
    edit.setCursorPosition(1);
    // Focus starts elsewhere, so that the later check shows that picking an entry moves it to the
    // edit.
    other.setFocus();
    const QStringList name = useMenu(&edit, 0x15, "#: Numeric enumerator");
    EXPECT_TRUE(name.contains("Saved Image/Width") && name.contains("Extra/Rating"));
    EXPECT_FALSE(name.contains("Extra/File index") || name.contains("Extra/Zoom") ||
                 name.contains("XMP/Title"));

    const QStringList text = useMenu(&edit, 0x1800f, "Extra/Current date");
    // The second filter wants at least one character after the slash, which drops entries without
    // text, such as separators.
    EXPECT_EQ(text.filter("Extra/").filter(QRegExp("/.")), QStringList("Extra/Current date"));
    EXPECT_TRUE(text.contains("Output filename") && text.contains("XMP/Title"));
    EXPECT_FALSE(text.contains("#: Numeric enumerator") || text.contains("Saved Image/Width"));
    EXPECT_EQ(edit.text(), "a#{Current Date [m_d_Y]}b");
    EXPECT_EQ(window.focusWidget(), &edit) << "what is typed next gets lost";

    for (const QString& token : TemplateGetIPTCList())
        EXPECT_TRUE(TemplateNeedReadInfo('{' + token + '}')) << qPrintable(token);
    EXPECT_EQ(TemplateGetToken(12), "Size");
    EXPECT_TRUE(TemplateGetToken(0).isNull());
}

// The folder ends with the last slash, and the extension starts after the last dot of the name:
// "c.d.e" splits into "c.d" and "e", ".hidden" into "" and "hidden". A backslash is an ordinary
// character.
TEST(Paths, AreSplit)
{
    const struct {
        const char *path, *folder, *name, *base, *extension;
    } cases[] = {
        {"/a.b/c.d.e", "/a.b/", "c.d.e", "c.d", "e"},
        {"a/", "a/", "", "", ""},
        {"a", "", "a", "a", ""},
        {"/x/.hidden", "/x/", ".hidden", "", "hidden"},
        {"", "", "", "", ""},
        {"a\\b.c", "", "a\\b.c", "a\\b", "c"},
    };
    for (const auto& test : cases) {
        // The old contents show that splitPath also overwrites its results when a part is empty.
        QString folder = "old", name = "old";
        splitPath(test.path, &folder, &name);
        const PathParts parts(test.path);
        EXPECT_EQ(folder, test.folder) << test.path;
        EXPECT_EQ(name, test.name) << test.path;
        EXPECT_EQ(parts.folder, test.folder) << test.path;
        EXPECT_EQ(parts.base, test.base) << test.path;
        EXPECT_EQ(parts.extension, test.extension) << test.path;
    }
}

TEST(Paths, SizesChangeTheirUnitAboveTheWholeOne)
{
    const struct {
        qint64 size;
        const char* text;
    } cases[] = {{0, "0 Bytes"},           {1024, "1024 Bytes"},  {1025, "1.00 KiB"},
                 {1048576, "1024.00 KiB"}, {1048577, "1.00 MiB"}, {qint64(5) << 40, "5120.00 GiB"}};
    for (const auto& test : cases) {
        QString number, unit;
        formatFileSize(test.size, number, unit);
        EXPECT_EQ(number + ' ' + unit, test.text);
    }
}

}  // namespace
