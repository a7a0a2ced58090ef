// Whatever happens in a run, no picture is lost.
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <functional>

#include "app/convert/actions/registry.h"
#include "app/convert/convertthread.h"
#include "app/convert/dlgconvertthread.h"
#include "app/core/bridge/savepicture.h"
#include "app/core/settings/generalsettings.h"
#include "app/run/batchrun.h"
#include "libtvk/api/library.h"
#include "libtvk/core/metadata/namedtexts.h"
#include "tests/app/support/card.h"
#include "tests/app/support/contents.h"
#include "tests/app/support/fulldisk.h"
#include "tests/app/support/picturefolder.h"
#include "tests/app/support/program.h"
#include "tests/app/support/secondroad.h"
#include "tests/support/jpegfile.h"
#include "tests/support/picture.h"

namespace {

const ActionRegistry actions = createActions();

// Carries out the job on one thread or on several. What stops it gets each result of a save.
ConvertThread::Counts run(const ConvertJob& job, bool isConcurrent, std::function<bool(int)> stops = nullptr)
{
    ConvertThread thread(job);
    QEventLoop loop;
    QObject::connect(&thread, &ConvertThread::ended, &loop, &QEventLoop::quit);
    QObject::connect(&thread, &ConvertThread::overwriteQuestion, &thread, &ConvertThread::stop);
    QObject::connect(&thread, &ConvertThread::saved, &loop,
                     [&](int, const QString&, const ConvertThread::MapInfo&, int result) {
                         if (stops && stops(result))
                             thread.stop();
                     });
    thread.start(isConcurrent ? 4 : 1);
    loop.exec();
    return thread.counts();
}

QStringList logOf(const ConvertJob& job)
{
    ConvertThread thread(job);
    QStringList log;
    QObject::connect(&thread, &ConvertThread::info,
                     [&](int, const QString&, const QString& text) { log += text; });
    thread.start(1);
    thread.wait();
    return log;
}

// All files of the folder become JPEG files beside them.
ConvertJob jobFor(const PictureFolder& folder)
{
    ConvertJob job;
    for (const QString& name : folder.contents().keys())
        job.inputs += folder.path(name);
    job.format = tvkFormatGetIndex("jpeg");
    job.nameTemplate = "{Filename}";
    job.useRecycleBin = false;
    job.overwriteMode = overwriteReplace;
    job.keepColorProfile = true;
    return job;
}

void addAction(ConvertJob& job, const char* name, const QMap<const char*, int>& values)
{
    ParamList params;
    for (auto value = values.begin(); value != values.end(); ++value)
        params[value.key()] = value.value();
    job.actions.append({findAction(actions, name), params});
}

struct Case {
    const char* name;
    const char* before;
    std::function<void(ConvertJob&)> change;
    const char* after;
    const char* counts;  // outputs, replaced files, skipped ones, sources that can go
};

void PrintTo(const Case& row, std::ostream* out)
{
    *out << row.name;
}

const Case cases[] = {
    {"one name for two", "a/x.png=3 b/x.png=5",
     [](auto& job) { job.folder = QFileInfo(job.inputs[0]).path() + "/../out"; },
     "a/x.png=3 b/x.png=5 out/x.jpg=3 out/x_1.jpg=5", "2 0 0 2"},
    {"each in its own format", "x.avif=16 y.png=5",
     [](auto& job) {
         job.format = -1;
         job.folder = "out";
     },
     "out/x.avif=16 out/y.png=5 x.avif=16 y.png=5", "2 0 0 2"},
    {"a relative folder", "a/x.png=3 b/y.png=5", [](auto& job) { job.folder = "out/new"; },
     "a/out/new/x.jpg=3 a/out/new/y.jpg=5 a/x.png=3 b/y.png=5", "2 0 0 2"},
    {"another input's name", "x.jpg=3 x.png=5", [](auto& job) { job.inputs.swapItemsAt(0, 1); },
     "x.jpg=3 x.png=5 x_1.jpg=5", "2 1 0 1"},
    {"another input's name, sources go", "x.jpg=3 x.png=5",
     [](auto& job) {
         job.inputs.swapItemsAt(0, 1);
         job.deleteSource = true;
     },
     "x.jpg=3 x_1.jpg=5", "2 0 0 1"},
    {"in place", "X.jpg=5 x.jpg=3",
     [](auto& job) {
         addAction(job, "Resize", {{"mode", 5}, {"width", 8}});
     },
     "X.jpg=8 x.jpg=8", "2 2 0 0"},
    {"in place, an action fails", "x.jpg=3",
     [](auto& job) {
         job.deleteSource = true;
         addAction(job, "Crop", {{"value_1", 9}, {"value_3", 1}, {"value_4", 1}});
     },
     "x.jpg=3 x_1.jpg=3", "1 0 0 0"},
    {"skipped sources stay", "x.jpg=3 x.png=5 y.png=7",
     [](auto& job) {
         job.inputs.removeFirst();
         job.overwriteMode = overwriteSkip;
         job.deleteSource = true;
     },
     "x.jpg=3 x.png=5 y.jpg=7", "1 0 1 1"},
    {"renamed", "x.jpg=3 x.png=5",
     [](auto& job) {
         job.inputs.removeFirst();
         job.overwriteMode = overwriteRename;
     },
     "x.jpg=3 x.png=5 x_1.jpg=5", "1 0 0 1"},
    {"a policy of a newer version", "x.jpg=3 x.png=5",
     [](auto& job) {
         job.inputs.removeFirst();
         job.overwriteMode = overwriteRename + 1;
     },
     "x.jpg=3 x.png=5 x_1.jpg=5", "1 0 0 1"},
    {"counted in each folder", "a$$.png=3 b.png=5 c/d.png=7", [](auto& job) { job.nameTemplate += "_$$"; },
     "a$$.png=3 a$$_01.jpg=3 b.png=5 b_02.jpg=5 c/d.png=7 c/d_01.jpg=7", "3 0 0 3"},
    {"all pages", "x.png=3(3)", [](auto& job) { job.allPages = job.deleteSource = true; },
     "x.jpg=3 x_1.jpg=3 x_2.jpg=3", "3 0 0 1"},
    {"pages replace their own files", "x.png=3(3) x.jpg=9 x_1.jpg=9 x_3.jpg=9",
     [](auto& job) {
         job.inputs = job.inputs.filter(".png");
         job.allPages = true;
     },
     "x.jpg=3 x.png=3*3 x_1.jpg=3 x_2.jpg=3 x_3.jpg=9", "3 2 0 1"},
    {"pages skip their own files", "x.png=3(3) x.jpg=9 x_2.jpg=9",
     [](auto& job) {
         job.inputs = job.inputs.filter(".png");
         job.allPages = job.deleteSource = true;
         job.overwriteMode = overwriteSkip;
     },
     "x.jpg=9 x.png=3*3 x_1.jpg=3 x_2.jpg=9", "1 0 2 0"},
    {"pages avoid other inputs", "x.png=3(3) x_1.jpg=9", [](auto& job) { job.allPages = true; },
     "x.jpg=3 x.png=3*3 x_1.jpg=9 x_2.jpg=3 x_3.jpg=3", "4 1 0 1"},
    {"a damaged page", "x.png=3(!)", [](auto& job) { job.allPages = job.deleteSource = true; },
     "x.jpg=3 x.png=3*3 x_1.jpg=3", "2 0 0 0"},
    {"only the first page", "x.png=3(3)", [](auto& job) { job.deleteSource = true; }, "x.jpg=3 x.png=3*3",
     "1 0 0 0"},
    {"only a preview", "x.tif=3(raw)", [](auto& job) { job.deleteSource = true; }, "x.jpg=3 x.tif=3",
     "1 0 0 0"},
    {"all pages in place", "x.png=3(3)",
     [](auto& job) {
         job.allPages = true;
         job.format = -1;
     },
     "x.png=3 x_1.png=3 x_2.png=3", "3 1 0 0"},
    {"a damaged page in place", "x.png=3(!)",
     [](auto& job) {
         job.allPages = true;
         job.format = -1;
     },
     "x.png=3*3 x_1.png=3 x_3.png=3", "2 0 0 0"},
    {"pages stay together", "x.png=3(3)",
     [](auto& job) {
         job.allPages = job.multipage = job.deleteSource = true;
         job.format = tvkFormatGetIndex("dcx");
     },
     "x.dcx=3*3", "1 0 0 1"},
    {"documents stay whole", "x.png=3(3) y.png=5 z.png=7(!)",
     [](auto& job) {
         job.multipage = job.deleteSource = true;
         job.format = tvkFormatGetIndex("dcx");
     },
     "x.dcx=3*3 y.dcx=5 z.png=7*3", "2 0 0 2"},
    {"a document where the format takes one page", "x.png=3(3)",
     [](auto& job) { job.multipage = job.deleteSource = true; }, "x.jpg=3 x.png=3*3", "1 0 0 0"},
    {"grey pages become layers", "x.png=3(3)",
     [](auto& job) {
         job.allPages = job.multipage = job.deleteSource = true;
         job.format = tvkFormatGetIndex("psd");
     },
     "x.psd=3*3", "1 0 0 1"},
    {"pages stay together, one is damaged", "x.png=3(!)",
     [](auto& job) {
         job.allPages = job.multipage = job.deleteSource = true;
         job.format = tvkFormatGetIndex("dcx");
     },
     "x.png=3*3", "0 0 0 0"},
    {"a folder of another system", "x.png=3", [](auto& job) { job.folder = "C:\\out"; }, "x.png=3",
     "0 0 0 0"},
};

class Runs : public testing::TestWithParam<Case> {};

ConvertJob prepare(const Case& row, const PictureFolder& folder)
{
    for (const QString& picture : QString(row.before).split(' '))
        folder.add(picture);
    ConvertJob job = jobFor(folder);
    row.change(job);
    return job;
}

int sourcesThatCanGo(const Case& row, bool isConcurrent, const PictureFolder& folder)
{
    ConvertJob job = prepare(row, folder);
    job.deleteSource = job.defersDeletion = true;
    return run(job, isConcurrent).sourcesToDelete.size();
}

void expectNoLossAndAgreement(const Case& row, const PictureFolder (&folders)[4])
{
    for (const bool isConcurrent : {false, true}) {
        const PictureFolder& folder = folders[isConcurrent];
        const ConvertThread::Counts counts = run(prepare(row, folder), isConcurrent);
        EXPECT_EQ(folder.pictures(), row.after);
        EXPECT_EQ(QString("%1 %2 %3 %4")
                      .arg(counts.saves)
                      .arg(counts.overwritten)
                      .arg(counts.skipped)
                      .arg(sourcesThatCanGo(row, isConcurrent, folders[2 + isConcurrent]))
                      .toStdString(),
                  row.counts);
    }
    EXPECT_EQ(folders[0].contents(), folders[1].contents());
}

TEST_P(Runs, LoseNothingAndAgree)
{
    const PictureFolder folders[4];
    expectNoLossAndAgreement(GetParam(), folders);
}

INSTANTIATE_TEST_SUITE_P(, Runs, testing::ValuesIn(cases));

TEST(Convert, LosesNothingWhereNamesHaveNoCase)
{
    const Card card;
    if (!card.isThere() || !card.replacesFiles())
        GTEST_SKIP() << "no card can be mounted here, or its driver replaces no files";
    const Case onCard[] = {
        {"the source's name", "x.JPG=3", [](auto&) {}, "x.jpg=3", "1 1 0 0"},
        {"the source's name, sources go", "x.JPG=3", [](auto& job) { job.deleteSource = true; }, "x.jpg=3",
         "1 0 0 0"},
        {"renamed", "x.JPG=3", [](auto& job) { job.overwriteMode = overwriteRename; }, "x.JPG=3 x_1.jpg=3",
         "1 0 0 0"},
        {"skipped", "x.JPG=3", [](auto& job) { job.overwriteMode = overwriteSkip; }, "x.JPG=3", "0 0 1 0"},
        {"an action fails", "x.JPG=3",
         [](auto& job) {
             job.deleteSource = true;
             addAction(job, "Crop", {{"value_1", 9}, {"value_3", 1}, {"value_4", 1}});
         },
         "x.JPG=3 x_1.jpg=3", "1 0 0 0"},
        {"another input's name", "X.JPG=3 x.png=5", [](auto& job) { job.deleteSource = true; },
         "X.jpg=3 x_1.jpg=5", "2 0 0 1"},
        {"one name for two", "a/X.png=3 b/x.png=5",
         [](auto& job) { job.folder = QFileInfo(job.inputs[0]).path() + "/../out"; },
         "a/X.png=3 b/x.png=5 out/X.jpg=3 out/x_1.jpg=5", "2 0 0 2"},
    };
    for (const Case& row : onCard) {
        SCOPED_TRACE(row.name);
        const QString place = card.path() + '/' + QString::number(&row - onCard);
        const PictureFolder folders[] = {PictureFolder(place + 'a'), PictureFolder(place + 'b'),
                                         PictureFolder(place + 'c'), PictureFolder(place + 'd')};
        expectNoLossAndAgreement(row, folders);
    }
}

TEST(Convert, MakesNoLostFolderAnew)
{
    PictureFolder folder;
    for (const char* const picture : {"a.png=3", "b.png=5", "c.png=7"})
        folder.add(picture);
    ConvertJob job = jobFor(folder);
    job.folder = folder.path("share/out");
    job.deleteSource = true;
    QDir().mkpath(folder.path("share"));
    ConvertThread thread(job);
    QObject::connect(&thread, &ConvertThread::saved,
                     [&] { QDir(folder.path()).rename("share/out", "gone"); });
    thread.start();
    thread.wait();
    EXPECT_EQ(folder.pictures(), "b.png=5 c.png=7 gone/a.jpg=3");
}

TEST(Convert, LeavesThePlaceOfALostDiskEmpty)
{
    const Card card;
    if (!card.isThere())
        GTEST_SKIP() << "nothing can be mounted here";
    PictureFolder folder;
    folder.add("a.png=3");
    ConvertJob job = jobFor(folder);
    job.deleteSource = true;
    for (const char* const name : {"", "/out"}) {
        job.folder = card.path() + name;
        folder.add("a.png=3");
        EXPECT_EQ(run(job, false).saves, 1);
    }
    card.pullOut();
    folder.add("a.png=3");
    for (const char* const name : {"", "/out", "/new"}) {
        job.folder = card.path() + name;
        EXPECT_EQ(run(job, false).saves, 0);
    }
    EXPECT_EQ(folder.pictures(), "a.png=3");
    EXPECT_TRUE(QDir(card.path()).isEmpty());
}

std::string namesIn(const PictureFolder& folder)
{
    return folder.contents().keys().join(' ').toStdString();
}

// The two sources differ only in what the names lose.
TEST(Convert, ShortensLongNamesAndKeepsThemApart)
{
    const QString accents = QString::fromUtf8("\u00e9").repeated(100);
    for (const char* const end : {"", "_##", "/{Filename}{Filename}_##"}) {
        const PictureFolder folder;
        for (const char* const last : {"a", "b"})
            folder.add(accents + last + ".png=3");
        ConvertJob job = jobFor(folder);
        job.nameTemplate = QString("{Filename}-{Filename}") + end;
        job.folder = folder.path("out");
        for (const int overwritten : {0, 2}) {
            const ConvertThread::Counts counts = run(job, false);
            EXPECT_EQ(counts.saves, 2) << end;
            EXPECT_EQ(counts.overwritten, overwritten) << end;
        }
        const QStringList names = QStringList(folder.contents().keys()).filter("out/");
        ASSERT_EQ(names.size(), 2);
        for (int i = 0; i < 2; ++i) {
            EXPECT_EQ(names.filter(QString("_0%1.jpg").arg(i + 1)).size(), *end ? 1 : 0);
            EXPECT_GT(names[i].toUtf8().size(), 230);
            EXPECT_FALSE(names[i].contains(QChar::ReplacementCharacter));
        }
    }
}

void addPicture(const PictureFolder& folder, int type, int width, int height, int colours = 256,
                const std::string& xmp = {})
{
    Picture picture;
    paint(&picture, type, width, height, colours);
    if (!xmp.empty())
        tvkMetadataSet(tvkMetadataGet(&picture.Metadata, tvkMetaXmp, true), xmp.data(), int(xmp.size()));
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("png"));
    params.KeepXmp = true;
    ASSERT_EQ(tvkSave(QFile::encodeName(folder.path("x.png")), &picture, &params), tvkOk);
}

TEST(Convert, FitsPicturesToRareFormatsAndKeepsSourcesThatLoseColours)
{
    const struct {
        const char* format;
        int type, width, height;
        const char* after;
    } outputs[] = {
        {"fits", tvkTypeRgb, 47, 33, "x.fts x.png"},
        {"fits", tvkTypeGrey, 47, 33, "x.fts"},
        {"csv", tvkTypePalette, 47, 33, "x.csv x.png"},
        {"pgm", tvkTypeRgba, 47, 33, "x.pgm x.png"},
        {"rad", tvkTypeGrey, 47, 33, "x.rad"},
        {"pabx", tvkTypeRgb, 47, 33, "x.pix x.png"},
        {"pabx", tvkTypeBit, 47, 33, "x.pix"},
        {"degas", tvkTypeGrey, 320, 200, "x.pi1 x.png"},
        {"degas", tvkTypeRgba, 640, 400, "x.pi3 x.png"},
        {"degas", tvkTypeRgb, 47, 33, "x.png"},
        {"grob", tvkTypePalette, 47, 33, "x.gro x.png"},
        {"ngg", tvkTypeRgb, 47, 33, "x.ngg x.png"},
        {"nol", tvkTypeBit, 47, 33, "x.nol"},
        {"nlm", tvkTypeGrey, 47, 33, "x.nlm x.png"},
        {"otb", tvkTypeBit, 256, 33, "x.png"},
        {"ti", tvkTypeRgb, 47, 33, "x.92i x.png"},
    };
    for (const auto& output : outputs) {
        PictureFolder folder;
        addPicture(folder, output.type, output.width, output.height, output.type == tvkTypeBit ? 2 : 256);
        ConvertJob job = jobFor(folder);
        job.format = tvkFormatGetIndex(output.format);
        job.deleteSource = true;
        run(job, false);
        EXPECT_EQ(namesIn(folder), output.after) << output.format;
    }
}

std::string bigEndian(uint32_t value, int bytes)
{
    std::string text;
    while (bytes-- > 0)
        text += char(value >> 8 * bytes);
    return text;
}

JpegMarker iptcMarker(int dataset, const std::string& text)
{
    const std::string record =
        std::string("\x1c\2") + char(dataset) + bigEndian(uint32_t(text.size()), 2) + text;
    return {0xED, std::string("Photoshop 3.0\08BIM\4\4\0\0", 22) + bigEndian(uint32_t(record.size()), 4) +
                      record + std::string(record.size() & 1, '\0')};
}

const JpegMarker pathMarker = {
    0xED, std::string("Photoshop 3.0\08BIM\7\xD0\0\0\0\0\0\x1A", 26) + std::string(26, '\6')};

// An EXIF block with the camera's maker and a caption, both longer than three letters.
JpegMarker captionMarker(const std::string& caption, const std::string& maker)
{
    const auto field = [](char tag, const std::string& text, size_t offset) {
        return tag + std::string("\1\2\0", 3) + char(text.size() + 1) + std::string(3, '\0') + char(offset) +
               std::string(3, '\0');
    };
    const size_t texts = 38;
    return {0xE1, std::string("Exif\0\0II*\0\10\0\0\0\2\0", 16) + field(14, caption, texts) +
                      field(15, maker, texts + caption.size() + 1) + std::string(4, '\0') + caption + '\0' +
                      maker + '\0'};
}

std::string xmpPacket(const std::string& attributes, const std::string& content = {})
{
    return "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
           "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description rdf:about='' " +
           attributes + '>' + content + "</rdf:Description></rdf:RDF></x:xmpmeta>";
}

// Extended XMP: the second packet comes in two parts, the later one first.
std::vector<JpegMarker> longXmp(const std::string& text)
{
    const std::string guid(32, 'A'), name("http://ns.adobe.com/xmp/extension/\0", 35);
    const std::string extension = xmpPacket(
        "xmlns:photoshop='http://ns.adobe.com/photoshop/1.0/' "
        "photoshop:History='" +
        text + "'");
    const auto part = [&](size_t begin, size_t size) {
        return JpegMarker{0xE1, name + guid + bigEndian(uint32_t(extension.size()), 4) +
                                    bigEndian(uint32_t(begin), 4) + extension.substr(begin, size)};
    };
    return {{0xE1, std::string("http://ns.adobe.com/xap/1.0/\0", 29) +
                       xmpPacket("xmlns:xmpNote='http://ns.adobe.com/xmp/note/' xmpNote:HasExtendedXMP='" +
                                 guid + "'")},
            part(50, extension.size()),
            part(0, 50)};
}

// A packet that is too long for one marker goes on in others.
TEST(Convert, SplitsLongXmpForAJpegOrKeepsTheSource)
{
    std::string keywords;
    for (int i = 0; i < 5000; ++i)
        keywords += "<rdf:li>keyword " + std::to_string(i) + "</rdf:li>";
    const std::string text(70000, 'a'),
        dc = "xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmlns:dc='http://purl.org/dc/elements/1.1/' "
             "xmp:Label='Words'";
    std::string damaged = xmpPacket(dc + " xmp:Nickname='" + text + "'");
    damaged.replace(damaged.find("/rdf:RDF"), 1, "<");
    const struct {
        const char* what;
        std::string packet;
        bool keepsXmp;
        const char* after;
    } cases[] = {
        {"a long text", xmpPacket(dc + " xmp:Nickname='" + text + "'"), true, "x.jpg"},
        {"many texts", xmpPacket(dc, "<dc:subject><rdf:Bag>" + keywords + "</rdf:Bag></dc:subject>"), true,
         "x.jpg"},
        {"damage", damaged, true, "x.jpg x.png"},
        {"not wanted", damaged, false, "x.jpg"},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.what);
        PictureFolder folder;
        addPicture(folder, tvkTypeRgb, 47, 33, 256, row.packet);
        ConvertJob job = jobFor(folder);
        job.deleteSource = true;
        job.keepMetadata = true;
        job.save.keepXMP = row.keepsXmp;
        run(job, false);
        ASSERT_EQ(namesIn(folder), row.after);
        if (strcmp(row.after, "x.jpg") || !row.keepsXmp)
            continue;
        // What was long is back in one packet, and the rest has been in the first marker.
        EXPECT_LT(folder.contents()["x.jpg"].indexOf("Words"), 2000);
        job = jobFor(folder);
        job.format = tvkFormatGetIndex("png");
        run(job, false);
        const QByteArray output = folder.contents()["x.png"];
        EXPECT_TRUE(output.contains(text.c_str()) || output.contains("keyword 4999"));
    }
}

void addPngWithText(const PictureFolder& folder, const std::string& key, const std::string& text)
{
    Picture picture;
    paint(&picture, tvkTypeRgb, 9, 5);
    ASSERT_TRUE(tvkSetNamedTexts(&picture.Metadata, {{key, text}}));
    TvkSaveParams params;
    params.Format = int16_t(tvkFormatGetIndex("png"));
    params.KeepXmp = true;
    ASSERT_EQ(tvkSave(QFile::encodeName(folder.path("x.png")), &picture, &params), tvkOk);
}

// A PNG file's named texts; the output has them as XMP.
TEST(Convert, CarriesOverNamedTextsOrKeepsTheSource)
{
    const struct {
        const char *key, *format, *after;
        bool isCarried;
    } cases[] = {
        {"Title", "jpeg", "x.jpg", true},        {"Author", "tiff", "x.tif", true},
        {"Poem", "jpeg", "x.jpg x.png", false},  {"Title", "bmp", "x.bmp x.png", false},
        {"Software", "jpeg", "x.jpg", false},    {"date:create", "bmp", "x.bmp", false},
        {"Camera", "jpeg", "x.jpg", false},      {"cycles.ViewLayer.samples", "jpeg", "x.jpg", false},
        {"create-date", "jpeg", "x.jpg", false}, {"JPEG-Colorspace", "jpeg", "x.jpg", false},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(std::string(row.key) + " to " + row.format);
        PictureFolder folder;
        addPngWithText(folder, row.key, "Words");
        ConvertJob job = jobFor(folder);
        job.format = tvkFormatGetIndex(row.format);
        job.deleteSource = true;
        run(job, false);
        EXPECT_EQ(namesIn(folder), row.after);
        const QString output = QString("x.") + tvkFormatGetDefaultSuffix(job.format);
        EXPECT_EQ(folder.contents()[output].contains("Words"), row.isCarried);
    }
}

// People open such files again in the program that made them.
TEST(Convert, KeepsWhatAPictureWasMadeFrom)
{
    const std::string diagram = "%3Cmxfile%3E" + std::string(90, 'x') + "Software%20v2",
                      prompt = "a jpeg library, v1.5 style", signature = "Created with GIMP";
    const struct {
        std::string text;
        const char* format;
        bool keepsMetadata;
        const char* after;
    } cases[] = {
        {diagram, "jpeg", true, "x.jpg x.png"}, {diagram, "jpeg", false, "x.jpg x.png"},
        {diagram, "png", true, "x.png"},        {prompt, "jpeg", true, "x.jpg x.png"},
        {prompt, "jpeg", false, "x.jpg"},       {signature, "jpeg", true, "x.jpg"},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.text + " to " + row.format);
        PictureFolder folder;
        addPngWithText(folder, "made from", row.text);
        ConvertJob job = jobFor(folder);
        job.format = tvkFormatGetIndex(row.format);
        job.deleteSource = true;
        job.keepMetadata = row.keepsMetadata;
        run(job, false);
        EXPECT_EQ(namesIn(folder), row.after);
    }
}

TEST(Convert, CarriesOverWhatPeopleWroteOrKeepsTheSource)
{
    const JpegMarker exif = {0xE1, std::string("Exif\0\0II*\0\10\0\0\0\0\0\0\0\0\0", 20)};
    const JpegMarker otherCaption = {
        0xE1,
        std::string("http://ns.adobe.com/xap/1.0/\0", 29) +
            xmpPacket("xmlns:dc='http://purl.org/dc/elements/1.1/'",
                      "<dc:description><rdf:Alt><rdf:li xml:lang='x-default'>Others</rdf:li></rdf:Alt>"
                      "</dc:description><dc:subject><rdf:Bag><rdf:li>one</rdf:li></rdf:Bag></dc:subject>")};
    const auto faceXmp = [](const std::string& attributes) {
        return std::string("http://ns.adobe.com/xap/1.0/\0", 29) +
               xmpPacket("xmlns:r='http://www.metadataworkinggroup.com/schemas/regions/'",
                         "<r:Regions rdf:parseType='Resource'><r:RegionList><rdf:Bag><rdf:li " + attributes +
                             "/></rdf:Bag></r:RegionList></r:Regions>");
    };
    std::vector<JpegMarker> cut = longXmp("Words");
    cut.pop_back();
    const struct {
        const char* what;
        std::vector<JpegMarker> markers;
        const char *format, *after, *text;
    } cases[] = {
        {"a caption", {iptcMarker(120, "Words")}, "png", "x.png", "Words"},
        {"a contact, which XMP lacks", {iptcMarker(118, "Words")}, "png", "x.jpg x.png", ""},
        {"a program's name", {iptcMarker(65, "Words")}, "png", "x.png", ""},
        {"no place for captions", {iptcMarker(120, "Words")}, "bmp", "x.bmp x.jpg", ""},
        {"no place for what a camera notes", {exif}, "bmp", "x.bmp", ""},
        {"no place for an EXIF caption", {captionMarker("A Sony", "SONY")}, "bmp", "x.bmp x.jpg", ""},
        {"a camera's own caption", {captionMarker("SONY DSC", "SONY")}, "bmp", "x.bmp", ""},
        {"the standard's name", {captionMarker("Exif_JPEG_PICTURE", "Camera")}, "bmp", "x.bmp", ""},
        {"a phone's number", {captionMarker("oplus_32", "OPPO")}, "bmp", "x.bmp", ""},
        {"a phone's mode", {captionMarker("oznorWO", "HUAWEI")}, "bmp", "x.bmp", ""},
        {"words like it", {captionMarker("berlin_1989", "OPPO")}, "bmp", "x.bmp x.jpg", ""},
        {"a phone's notes", {captionMarker("{\"mirror\":false}", "Xiaomi")}, "bmp", "x.bmp", ""},
        {"its settings", {captionMarker("filter: 0; touch: (-1.0, -1.0);", "vivo")}, "bmp", "x.bmp", ""},
        {"words like settings", {captionMarker("Left: Ann; Right: Bob;", "vivo")}, "bmp", "x.bmp x.jpg", ""},
        {"its copy", {captionMarker("SONY DSC", "SONY"), iptcMarker(120, "SONY DSC")}, "bmp", "x.bmp", ""},
        {"the first path", {captionMarker("C:\\DCIM\\GOPR1.JPG", "GoPro")}, "bmp", "x.bmp", ""},
        {"XMP in several parts", longXmp("Words"), "png", "x.png", "History='Words'"},
        {"a part is missing", cut, "png", "x.jpg x.png", ""},
        {"a second caption", {iptcMarker(120, "Words"), otherCaption}, "png", "x.jpg x.png", ""},
        {"further keywords", {iptcMarker(25, "Words"), otherCaption}, "png", "x.png", "Words"},
        {"a comment", {{0xFE, "Words"}}, "psd", "x.psd", "Words"},
        {"its place in XMP", {{0xE1, faceXmp("")}, {0xFE, "Words"}}, "webp", "x.webp", "Words"},
        {"no place for a comment", {{0xFE, "Granny in Rome"}}, "bmp", "x.bmp x.jpg", ""},
        {"a program's comment", {{0xFE, "Created with GIMP"}}, "bmp", "x.bmp", ""},
        {"a person's", {{0xFE, "Edited by Anna, 12.5.1998"}}, "bmp", "x.bmp x.jpg", ""},
        {"a library's", {{0xFE, "CREATOR: gd-jpeg v1.0 (using IJG JPEG v80)"}}, "bmp", "x.bmp", ""},
        {"a face's name", {{0xE1, faceXmp("r:Name='Anna' r:Type='Face'")}}, "bmp", "x.bmp x.jpg", ""},
        {"a face without", {{0xE1, faceXmp("r:Type='Face'")}}, "bmp", "x.bmp", ""},
        {"a clipping path", {pathMarker}, "png", "x.jpg x.png", ""},
        {"a place for it", {pathMarker}, "tiff", "x.tif", ""},
        {"Russian of unknown coding",
         {iptcMarker(120, "\xc1\xe0\xe1\xf3\xf8\xea\xe0")},
         "png",
         "x.jpg x.png",
         ""},
        {"a comment in Russian", {{0xFE, "\xc1\xe0\xe1\xf3\xf8\xea\xe0"}}, "png", "x.jpg x.png", ""},
        {"in Japanese", {{0xFE, "\x93\xfa\x96{"}}, "webp", "x.jpg x.webp", ""},
        {"in Polish", {{0xFE, "Wa\xb3\x62rzych"}}, "bmp", "x.bmp x.jpg", ""},
        {"a temperature", {{0xFE, "24 \xb0\x43"}}, "bmp", "x.bmp", ""},
        {"an old program's", {{0xFE, "File written by Adobe Photoshop\xa8 4.0"}}, "webp", "x.webp", ""},
        {"in German", {{0xFE, "Words \xfc\x62\x65r K\xf6ln"}}, "png", "x.png", "Words \u00fcber K\u00f6ln"},
        {"a program's with other signs", {{0xFE, "\xc1\xe0\1\2"}}, "png", "x.png", ""},
        {"Polish", {iptcMarker(120, "\xa3\xf3\x64\x9f")}, "png", "x.jpg x.png", ""},
        {"of a Macintosh", {iptcMarker(120, "H\x9arger\x8at")}, "png", "x.jpg x.png", ""},
        {"its sharp s",
         {iptcMarker(120,
                     "Stra\xa7"
                     "e")},
         "png",
         "x.jpg x.png",
         ""},
        {"its Spanish",
         {iptcMarker(120,
                     "Espa\x96"
                     "a")},
         "png",
         "x.jpg x.png",
         ""},
        {"a dash",
         {iptcMarker(120,
                     "Words\x96"
                     "Roubaix")},
         "png",
         "x.png",
         "Words\u2013Roubaix"},
        {"German",
         {iptcMarker(120, "Words \xfc\x62\x65r K\xf6ln")},
         "png",
         "x.png",
         "Words \u00fcber K\u00f6ln"},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.what);
        PictureFolder folder;
        writeFile(folder.path("x.jpg"), makeJpeg({8, 8, 128, 3, row.markers}));
        ConvertJob job = jobFor(folder);
        job.format = tvkFormatGetIndex(row.format);
        job.deleteSource = true;
        run(job, false);
        EXPECT_EQ(namesIn(folder), row.after);
        const QByteArray output = folder.contents()[QString("x.") + row.format];
        EXPECT_TRUE(output.contains(row.text)) << output.toStdString();
        EXPECT_EQ(output.contains("Words"), *row.text != 0);
    }
}

TEST(Convert, LeavesOutClippingPathsThatNoLongerFit)
{
    const struct {
        const char* action;
        QMap<const char*, int> params;
        bool fits;
    } cases[] = {{"Crop", {{"value_3", 4}, {"value_4", 4}}, false},
                 {"Mirror", {}, false},
                 {"Resize", {{"width", 4}, {"height", 4}}, true},
                 {"Sharpen", {}, true}};
    for (const auto& row : cases) {
        SCOPED_TRACE(row.action);
        PictureFolder folder;
        writeFile(folder.path("x.jpg"), makeJpeg({8, 8, 128, 3, {pathMarker}}));
        ConvertJob job = jobFor(folder);
        job.format = tvkFormatGetIndex("tiff");
        job.deleteSource = true;
        addAction(job, row.action, row.params);
        run(job, false);
        EXPECT_EQ(namesIn(folder), row.fits ? "x.tif" : "x.jpg x.tif");
        EXPECT_EQ(folder.contents()["x.tif"].contains(QByteArray(26, '\6')), row.fits);
    }
}

TEST(Convert, XmpTellsTheSizeOfTheOutput)
{
    PictureFolder folder;
    const std::string xmp = std::string("http://ns.adobe.com/xap/1.0/\0", 29) +
                            xmpPacket("xmlns:exif='http://ns.adobe.com/exif/1.0/'",
                                      "<exif:PixelXDimension>4321</exif:PixelXDimension>");
    writeFile(folder.path("x.jpg"), makeJpeg({24, 8, 128, 3, {{0xE1, xmp}}}));
    ConvertJob job = jobFor(folder);
    job.format = tvkFormatGetIndex("png");
    run(job, false);
    const QByteArray output = folder.contents()["x.png"];
    EXPECT_TRUE(output.contains("PixelXDimension=\"24\"")) << output.toStdString();
    EXPECT_FALSE(output.contains("PixelYDimension"));
}

TEST(Convert, LogsTheLossOfWordsForEachFileAndThatOfCameraDataOnce)
{
    const JpegMarker camera = {0xE1, std::string("Exif\0\0II*\0\10\0\0\0\0\0\0\0\0\0", 20)};
    for (const bool deletes : {false, true})
        for (const auto& [marker, expected] : {std::pair(camera, 1), {iptcMarker(120, "Words"), 2}}) {
            PictureFolder folder;
            for (const char* const name : {"a.jpg", "b.jpg"})
                writeFile(folder.path(name), makeJpeg({8, 8, 128, 3, {marker}}));
            ConvertJob job = jobFor(folder);
            job.format = tvkFormatGetIndex("bmp");
            job.deleteSource = deletes;
            const QStringList log = logOf(job);
            EXPECT_EQ(log.filter("Left out").size(), expected);
            EXPECT_EQ(log.filter("is kept").size(), deletes && expected == 2 ? 2 : 0);
        }
}

TEST(Convert, TellsWhyAPictureIsNotRead)
{
    for (const bool allPages : {false, true}) {
        PictureFolder folder;
        writeFile(folder.path("a.tif"), "II+" + std::string(13, '\0'));
        ConvertJob job = jobFor(folder);
        job.format = tvkFormatGetIndex("bmp");
        job.allPages = allPages;
        EXPECT_EQ(logOf(job), QStringList("TIFF : BigTIFF files are not supported !")) << allPages;
    }
}

TEST(Convert, GreysLoseNothingInAGreyFormatHoweverTheyAreStored)
{
    Picture picture(tvkTypeRgb, {{1, 1, 1, 200, 200, 200}});
    const auto lost = [&] {
        Picture fitted;
        uint32_t parts = 0;
        EXPECT_EQ(tvkFitToFormat(&picture, &fitted, tvkFormatGetIndex("fits"), false, &parts), tvkOk);
        return parts;
    };
    EXPECT_EQ(lost(), 0);
    picture.Data[5] = 201;
    EXPECT_EQ(lost(), tvkPartColours);
}

TEST(Convert, KeepsTheFilesOfAGridTogether)
{
    const struct {
        const char* what;
        int type;
        const char* present;
        int overwriteMode;
        const char* after;
    } cases[] = {
        {"old colours go", tvkTypeGrey, "x.clr x.flt x.hdr", overwriteReplace, "x.flt x.hdr x.png"},
        {"another's cells", tvkTypePalette, "x.flt", overwriteReplace, "x.flt x.png x_1.clr x_1.flt x_1.hdr"},
        {"another's colours", tvkTypeGrey, "x.clr", overwriteReplace, "x.clr x.png x_1.flt x_1.hdr"},
        {"a volume's header", tvkTypeGrey, "x.hdr x.img", overwriteReplace,
         "x.hdr x.img x.png x_1.flt x_1.hdr"},
        {"three grids", tvkTypeRgb, "x_red.hdr", overwriteRename,
         "x.png x_1_blue.flt x_1_blue.hdr x_1_green.flt x_1_green.hdr x_1_red.flt x_1_red.hdr x_red.hdr"},
    };
    for (const auto& row : cases) {
        PictureFolder folder;
        addPicture(folder, row.type, 3, 2, 256);
        ConvertJob job = jobFor(folder);
        for (const QString& name : QString(row.present).split(' ')) {
            writeFile(folder.path(name), "old");
            if (name.endsWith(".img"))
                job.inputs += folder.path(name);
        }
        job.format = tvkFormatGetIndex("arcib");
        job.overwriteMode = row.overwriteMode;
        const ConvertThread::Counts counts = run(job, false);
        EXPECT_GT(counts.outputSize, 0) << row.what;
        EXPECT_EQ(namesIn(folder), row.after) << row.what;
        // A hot folder would take unreported ones for new pictures.
        EXPECT_FALSE(counts.sideFiles.isEmpty()) << row.what;
        for (const QString& file : counts.sideFiles)
            EXPECT_TRUE(QFile::exists(file)) << row.what;
    }
}

TEST(Convert, SkipsAColourGridThatIsThere)
{
    PictureFolder folder;
    addPicture(folder, tvkTypeRgb, 3, 2);
    ConvertJob job = jobFor(folder);
    writeFile(folder.path("x_red.hdr"), "old");
    job.format = tvkFormatGetIndex("arcib");
    job.overwriteMode = overwriteSkip;
    job.deleteSource = true;
    EXPECT_EQ(run(job, false).skipped, 1);
    EXPECT_EQ(namesIn(folder), "x.png x_red.hdr");
}

TEST(Convert, NeverOverwritesTheHeightsOfAGridThatWouldGoToTheTrash)
{
    PictureFolder folder;
    writeFile(folder.path("x.hdr"), "ncols 2\nnrows 1\nbyteorder LSBFIRST\n");
    ConvertJob job = jobFor(folder);
    writeFile(folder.path("x.flt"), "AAAABBBB");
    job.format = tvkFormatGetIndex("arcib");
    job.overwriteMode = overwriteReplace;
    job.useRecycleBin = true;
    run(job, false);
    EXPECT_EQ(namesIn(folder), "x.flt x.hdr x_1.flt x_1.hdr");
    EXPECT_EQ(folder.contents()["x.flt"], "AAAABBBB");
}

TEST(Convert, KeepsTheGroundOfATwoColourLogoClean)
{
    const std::string rows = "\xF0\x01\x01\x80";  // shown black on green
    PictureFolder folder;
    writeFile(folder.path("x.nlm"), std::string("NLM \1\2\0\x10\2\1", 10) + rows);
    ConvertJob job = jobFor(folder);
    job.format = tvkFormatGetIndex("otb");
    run(job, false);
    EXPECT_EQ(folder.contents()["x.otb"].mid(4).toStdString(), rows);
}

TEST(Convert, KeepsAPhotographThatBecomesBlackAndWhite)
{
    for (const char* const format : {"wbmp", "xbm", "otb", "grob", "pabx"}) {
        PictureFolder folder;
        writeFile(folder.path("x.jpg"), makeJpeg({64, 64, 128, 3}));
        ConvertJob job = jobFor(folder);
        job.format = tvkFormatGetIndex(format);
        job.deleteSource = true;
        EXPECT_EQ(run(job, false).saves, 1) << format;
        EXPECT_TRUE(folder.contents().contains("x.jpg")) << format;
    }
}

TEST(Convert, DestroysNoSourceThatHoldsMoreOrIsFiner)
{
    const std::string jpeg = makeJpeg({64, 64, 128, 3});
    const struct {
        const char* what;
        const char* name;
        std::string content;
        bool isKept, isFiner;
    } sources[] = {
        {"plain", "x.jpg", jpeg, false, false},
        {"cut short", "x.jpg", jpeg.substr(0, jpeg.size() - 20), true, false},
        {"a song's cover", "x.jpg", "ID3\3" + std::string(60, ' ') + jpeg + std::string(600, 'x'), true,
         false},
        {"a document's thumbnail", "x.pld", "Photo Line Document" + jpeg, true, false},
        {"a document under a picture's name", "x.jpg", "IPSM" + std::string(60, ' ') + jpeg, true, false},
        {"a second picture", "x.pgm", "P5 1 1 255\nxP5 1 1 255\ny", true, false},
        {"a gain map", "x.jpg", jpeg + makeJpeg({3, 3, 128, 1}), false, true},
        {"CMYK", "x.jpg", makeJpeg({8, 8, 128, 4}), false, true},
        {"16 bits", "x.tif", file({1, 1, 16}, "xx"), false, true},
    };
    enum Mode { Delete, DeleteInPlace, Replace, ReplaceWithoutTrash };
    for (const auto& source : sources) {
        for (const Mode mode : {Delete, DeleteInPlace, Replace, ReplaceWithoutTrash}) {
            SCOPED_TRACE(std::string(source.what) + ", mode " + std::to_string(mode));
            PictureFolder folder, data;
            const QByteArray dataHome = qgetenv("XDG_DATA_HOME");
            qputenv("XDG_DATA_HOME", QFile::encodeName(data.path()));
            if (mode == ReplaceWithoutTrash)
                qputenv("XDG_DATA_HOME", "/dev/null/data");
            writeFile(folder.path(source.name), source.content);
            chmod(QFile::encodeName(folder.path(source.name)), 0640);
            ConvertJob job = jobFor(folder);
            job.format = tvkFormatGetIndex(mode == Delete ? "png" : source.name[2] == 'j' ? "jpeg" : "tiff");
            job.deleteSource = mode == Delete || mode == DeleteInPlace;
            job.useRecycleBin = true;
            EXPECT_EQ(run(job, mode == Replace).saves, 1);
            qputenv("XDG_DATA_HOME", dataHome);

            const QByteArray original = QByteArray::fromStdString(source.content);
            const bool stays = source.isKept || (source.isFiner && mode == ReplaceWithoutTrash);
            EXPECT_EQ(folder.contents().value(source.name) == original, stays);
            EXPECT_EQ(folder.contents().size(), stays ? 2 : 1);
            EXPECT_EQ(data.contents().values().contains(original),
                      !stays && (job.deleteSource || source.isFiner));
            if (mode != Delete) {
                EXPECT_FALSE(QFile::permissions(folder.path(source.name)) & QFile::ReadOther);
            }
        }
    }
}

TEST(Convert, CountsTheSizeOfASourceOnce)
{
    PictureFolder folder;
    folder.add("x.png=3(3)");
    ConvertJob job = jobFor(folder);
    job.allPages = true;
    EXPECT_EQ(run(job, true).inputSize, folder.contents()["x.png"].size());
}

TEST(Convert, DoesNotCountTheFileThatAStopInterrupts)
{
    PictureFolder folder;
    folder.add("x.png=3");
    ConvertThread thread(jobFor(folder));
    int filesDone = 0;
    QObject::connect(&thread, &ConvertThread::loaded, [&] { thread.stop(); });
    QObject::connect(&thread, &ConvertThread::progress, [&] { ++filesDone; });
    thread.start();
    thread.wait();
    EXPECT_EQ(filesDone, 0);
    EXPECT_EQ(thread.counts().extractedPages, 0);
}

TEST(Convert, SharesTheProcessorsAmongFewPictures)
{
    PictureFolder folder;
    std::string shares;
    for (const QString name : {"a", "b", "c", "d", "e"}) {
        folder.add(name + ".png=3");
        ConvertThread thread(jobFor(folder));
        std::atomic<int> share(0);
        QObject::connect(&thread, &ConvertThread::loaded, [&] { share = tvkGetOmpMaxThread(); });
        thread.start(4);
        thread.wait();
        for (const QString& output : thread.counts().converted)
            QFile::remove(QString(output).replace(".png", ".jpg"));
        shares += std::to_string(share);
    }
    EXPECT_EQ(shares, "42111");
}

TEST(Convert, StopsWithoutLoss)
{
    for (const bool isConcurrent : {false, true}) {
        PictureFolder folder;
        for (int i = 10; i < 50; ++i)
            folder.add(QString("%1.png=%1").arg(i));
        ConvertJob job = jobFor(folder);
        job.deleteSource = true;
        run(job, isConcurrent, [](int) { return true; });
        const QMap<QString, QByteArray> files = folder.contents();
        EXPECT_EQ(files.size(), 40);
        for (int i = 10; i < 50; ++i)
            EXPECT_NE(files.contains(QString("%1.png").arg(i)), files.contains(QString("%1.jpg").arg(i)))
                << i;
    }
}

TEST(Convert, KeepsASourceThatChangedMeanwhile)
{
    PictureFolder folder;
    folder.add("x.png=3");
    ConvertJob job = jobFor(folder);
    job.deleteSource = true;
    ConvertThread thread(job);
    QObject::connect(&thread, &ConvertThread::loaded, [&] { folder.add("x.png=50"); });
    thread.start();
    thread.wait();
    EXPECT_EQ(folder.pictures(), "x.jpg=3 x.png=50");
    EXPECT_EQ(thread.counts().notDeleted, 1);
}

TEST(Convert, KeepsASourceThatChangedMeanwhileInPlace)
{
    PictureFolder folder;
    folder.add("x.png=3");
    ConvertJob job = jobFor(folder);
    job.format = -1;
    ConvertThread thread(job);
    QObject::connect(&thread, &ConvertThread::loaded, [&] { folder.add("x.png=50"); });
    thread.start();
    thread.wait();
    EXPECT_EQ(folder.pictures(), "x.png=50 x_1.png=3");
}

TEST(Convert, KeepsASourceWithoutMemory)
{
    PictureFolder folder;
    folder.add("x.png=3");
    ConvertJob job = jobFor(folder);
    job.deleteSource = true;
    ConvertThread thread(job);
    QObject::connect(&thread, &ConvertThread::loaded, [&] { throw std::bad_alloc(); });
    thread.start();
    thread.wait();
    EXPECT_EQ(folder.pictures(), "x.png=3");
}

TEST(Convert, KeepsADocumentWhoseLastBytesDoNotFitOnTheDisk)
{
    for (const char* const format : {"pdf", "dcx"}) {
        SCOPED_TRACE(format);
        PictureFolder folder;
        folder.add("x.png=3(3)");
        ConvertJob job = jobFor(folder);
        job.allPages = job.multipage = true;
        job.format = tvkFormatGetIndex(format);
        ASSERT_EQ(run(job, false).saves, 1);
        const QString document = folder.contents().firstKey();
        const FullDisk full(rlim_t(folder.contents()[document].size() - 1));
        QFile::remove(folder.path(document));
        job.deleteSource = true;
        EXPECT_EQ(run(job, false).saves, 0);
        EXPECT_EQ(folder.pictures(), "x.png=3*3");
    }
}

// A folder's own path is recorded, also when another leads there.
TEST(Convert, DeletesToTheTrashIfThatIsChosen)
{
    const QByteArray dataHome = qgetenv("XDG_DATA_HOME");
    for (const bool toTrash : {true, false}) {
        PictureFolder folder, data;
        qputenv("XDG_DATA_HOME", QFile::encodeName(data.path()));
        MySingleton<GeneralSettings>::instance().useRecycleBin = toTrash;
        folder.add("x.png=3");
        ASSERT_TRUE(QFile::link(folder.path(), data.path("link")));
        RunSettings settings;
        settings.format = "jpeg";
        settings.nameTemplate = "{Filename}";
        settings.deleteSource = true;
        BatchRun run(settings, {data.path("link/x.png")});
        QEventLoop loop;
        QObject::connect(&run, &BatchRun::ended, &loop, &QEventLoop::quit);
        run.start();
        loop.exec();
        EXPECT_EQ(folder.pictures(), "x.jpg=3");
        EXPECT_EQ(data.contents().contains("Trash/files/x.png"), toTrash);
        EXPECT_EQ(
            data.contents()["Trash/info/x.png.trashinfo"].contains(QFile::encodeName(folder.path("x.png"))),
            toTrash);
    }
    MySingleton<GeneralSettings>::instance().useRecycleBin = true;
    qputenv("XDG_DATA_HOME", dataHome);
}

TEST(Convert, SaysWhyAnOutputFailed)
{
    const struct {
        const char* format;
        int width;
        const char* reason;
    } cases[] = {{"ico", 257, "failed: the format holds at most 256 x 256 pixels"},
                 {"degas", 257, "failed: the format doesn't hold pictures of this size"}};
    for (const auto& row : cases) {
        const PictureFolder folder;
        folder.add(QString("x.png=%1").arg(row.width));
        RunSettings settings;
        settings.format = row.format;
        settings.nameTemplate = "{Filename}";
        BatchRun run(settings, {folder.path("x.png")});
        QString log;
        QEventLoop loop;
        QObject::connect(&run, &BatchRun::line, &loop, [&](const QString& line) { log += line + '\n'; });
        QObject::connect(&run, &BatchRun::ended, &loop, &QEventLoop::quit);
        run.start();
        loop.exec();
        EXPECT_TRUE(log.contains(row.reason)) << log.toStdString();
    }
}

// Neither device nor inode tell that the folders "a" and "b" are one.
TEST(Convert, LosesNothingInAFolderWithTwoRoads)
{
    const struct {
        const char *before, *inputs, *folder;
        OverwriteMode mode;
        const char* after;
    } rows[] = {
        {"x.png=3 y.png=5", "b/x.png b/y.png", "a", overwriteReplace, "x.png=3 y.png=5"},
        {"x.png=3 y.png=5", "a/x.png a/y.png", "b", overwriteReplace, "x.png=3 y.png=5"},
        {"x.png=3 y.png=5", "b/x.png b/y.png", "a", overwriteSkip, "x.png=3 y.png=5"},
        {"s/x.png=3", "b/s/x.png", "a/s", overwriteReplace, "s/x.png=3"},
        {"x.png=3 x.jpg=5", "a/x.png b/x.jpg", "", overwriteReplace, "x.jpg=5 x_1.jpg=3"},
        {"x.png=3 x.jpeg=5 x.jpg=9", "a/x.png b/x.jpeg", "", overwriteReplace, "x.jpg=3 x_1.jpg=5"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(std::string(row.inputs) + " to " + row.folder);
        const PictureFolder roads;
        const PictureFolder folder(roads.path("a"));
        const SecondRoad second(roads.path("a"), roads.path("b"));
        if (!second.isThere())
            GTEST_SKIP() << "nothing can be mounted here";
        for (const QString& picture : QString(row.before).split(' '))
            folder.add(picture);
        ConvertJob job = jobFor(folder);
        job.inputs.clear();
        for (const QString& input : QString(row.inputs).split(' '))
            job.inputs += roads.path(input);
        job.format = *row.folder ? -1 : job.format;
        job.folder = *row.folder ? roads.path(row.folder) : QString();
        job.overwriteMode = row.mode;
        job.deleteSource = true;
        run(job, false);
        EXPECT_EQ(folder.pictures(), row.after);
    }
}

TEST(Convert, KnowsAnOutputByAnotherRoadBeforeItIsReported)
{
    const PictureFolder roads;
    const PictureFolder folder(roads.path("a"));
    const SecondRoad road(roads.path("a"), roads.path("b"));
    if (!road.isThere())
        GTEST_SKIP() << "nothing can be mounted here";
    folder.add("x.png=3");
    folder.add("x.bmp=5");
    ConvertJob job = jobFor(folder);
    job.inputs = QStringList{roads.path("a/x.png"), roads.path("b/x.bmp")};
    job.deleteSource = true;
    ConvertPlan plan(job, nullptr);
    ConvertItem first, second;
    ASSERT_TRUE(plan.next(first));
    folder.add("x.jpg=3");  // another thread has just moved it into place
    ASSERT_TRUE(plan.next(second));
    EXPECT_EQ(first.output.path, roads.path("a/x.jpg"));
    EXPECT_EQ(second.output.path, roads.path("b/x_1.jpg"));
}

TEST(Convert, KeepsAnOutputThatAUnionWouldDeleteWithItsSource)
{
    const PictureFolder roads;
    const PictureFolder other(roads.path("b"));
    const SecondRoad pool(roads.path("a") + ':' + other.path(), roads.path("pool"), "mergerfs");
    if (!pool.isThere())
        GTEST_SKIP() << "nothing can be mounted here";
    roads.add("a/x.png=3");
    ConvertJob job = jobFor(roads);
    job.inputs = QStringList(roads.path("pool/x.png"));
    job.format = -1;
    job.folder = other.path();
    job.deleteSource = true;
    run(job, false);
    EXPECT_EQ(other.pictures(), "x_1.png=3");
}

// Other users may write to a hot folder.
TEST(Convert, FollowsNoLinkThatTookTheFoldersPlace)
{
    for (const bool isEarly : {true, false}) {
        for (const char* const target : {"", "/out"}) {
            SCOPED_TRACE(std::string(isEarly ? "early" : "late") + target);
            const PictureFolder folder;
            folder.add("hot/sub/x.png=3");
            folder.add("private/x.png=3");
            const QString hot = QFileInfo(folder.path("hot")).canonicalFilePath() + '/';
            ConvertJob job = jobFor(folder);
            job.inputs = QStringList(folder.path("hot/sub/x.png"));
            MyFileAttribute(job.inputs[0]).copyTo(folder.path("private/x.png"), MyFileAttribute::Times);
            job.hotFolders = {{folder.path("hot/"), hot}};
            job.folder = *target ? folder.path() + target : QString();
            job.deleteSource = true;
            const auto swap = [&] {
                QFile::rename(folder.path("hot/sub"), folder.path("hot/was"));
                QFile::link(folder.path("private"), folder.path("hot/sub"));
            };
            ConvertThread thread(job);
            if (isEarly)
                swap();
            else
                QObject::connect(&thread, &ConvertThread::loaded, swap);
            thread.start();
            thread.wait();
            const std::string output = isEarly ? "" : *target ? " out/x.jpg=3" : "hot/was/x.jpg=3 ";
            EXPECT_EQ(folder.pictures(), *target ? "hot/was/x.png=3" + output + " private/x.png=3"
                                                 : output + "hot/was/x.png=3 private/x.png=3");
        }
    }
}

TEST(Convert, ReplacesWhatTheUsersOwnLinkInAHotFolderLeadsTo)
{
    const QByteArray dataHome = qgetenv("XDG_DATA_HOME");
    const PictureFolder folder, data;
    qputenv("XDG_DATA_HOME", QFile::encodeName(data.path()));
    folder.add("x.png=3");
    QDir().mkpath(folder.path("hot"));
    QFile::link(folder.path("x.png"), folder.path("hot/x.png"));
    ConvertJob job = jobFor(folder);
    job.inputs = QStringList(folder.path("hot/x.png"));
    job.hotFolders = {{folder.path("hot/"), QFileInfo(folder.path("hot")).canonicalFilePath() + '/'}};
    job.format = -1;
    job.deleteSource = job.useRecycleBin = true;
    run(job, false);
    qputenv("XDG_DATA_HOME", dataHome);
    EXPECT_EQ(folder.pictures(), "hot/x.png=3 x.png=3");
    EXPECT_TRUE(data.contents().contains("Trash/files/x.png"));
}

TEST(Convert, SaysOfEachKeptSourceWhatItsOutputLacks)
{
    for (const auto& [caption, lines] : {std::pair("SONY DSC", 1), {"Words", 3}}) {
        PictureFolder folder;
        for (const char* const name : {"x.jpg", "y.jpg", "z.jpg"})
            writeFile(folder.path(name), makeJpeg({8, 8, 128, 3, {captionMarker(caption, "SONY")}}));
        ConvertJob job = jobFor(folder);
        job.format = tvkFormatGetIndex("bmp");
        ConvertThread thread(job);
        QStringList log;
        QObject::connect(&thread, &ConvertThread::info,
                         [&](int, const QString&, const QString& text) { log += text; });
        thread.start();
        thread.wait();
        EXPECT_EQ(log.filter("Left out: EXIF").size(), lines) << log.join('\n').toStdString();
    }
}

TEST(Convert, DeletesEachHardLinkOfAFile)
{
    PictureFolder folder;
    folder.add("x.png=3");
    ASSERT_EQ(link(qPrintable(folder.path("x.png")), qPrintable(folder.path("y.png"))), 0);
    ConvertJob job = jobFor(folder);
    job.deleteSource = true;
    run(job, false);
    EXPECT_EQ(folder.pictures(), "x.jpg=3 y.jpg=3");
}

TEST(Convert, StopsWhileAnOutsideProgramWorks)
{
    PictureFolder folder;
    writeFile(folder.path("x.ps"), "%!\n{} loop\n");
    ConvertThread thread(jobFor(folder));
    thread.start();
    EXPECT_FALSE(thread.wait(500));
    thread.stop();
    EXPECT_TRUE(thread.wait(60000));  // its own limit is five minutes
    EXPECT_EQ(folder.contents().keys(), QStringList("x.ps"));
}

TEST(Convert, StopsWhileItAsks)
{
    PictureFolder folder;
    folder.add("x.jpg=3");
    const auto before = folder.contents();
    ConvertJob job = jobFor(folder);
    job.overwriteMode = overwriteAsk;
    run(job, false);
    EXPECT_EQ(folder.contents(), before);
}

TEST(Convert, KeepsSourcesWhenNothingCanBeWritten)
{
    PictureFolder folder;
    folder.add("in/x.png=3");
    ConvertJob job = jobFor(folder);
    job.deleteSource = true;
    job.folder = folder.path("out");
    QDir().mkpath(job.folder);
    // Permissions do not hold for root.
    const uid_t nobody = 65534, user = geteuid();
    chmod(QFile::encodeName(folder.path()), 0755);
    chmod(QFile::encodeName(job.folder), 0555);
    ASSERT_EQ(seteuid(user == 0 ? nobody : user), 0);
    QList<int> results;
    run(job, false, [&](int result) {
        results += result;
        return false;
    });
    ASSERT_EQ(seteuid(user), 0);
    EXPECT_EQ(results, QList<int>{tvkCannotCreate});
    EXPECT_EQ(folder.pictures(), "in/x.png=3");
}

TEST(Convert, KeepsASourceWhoseWordsAFileOfSeveralPagesLacks)
{
    PictureFolder folder;
    Picture picture;
    paint(&picture, tvkTypeRgb, 9, 5);
    const JpegMarker caption = iptcMarker(120, "Words");
    tvkMetadataSet(tvkMetadataGet(&picture.Metadata, tvkMetaIptc, true), caption.content.data(),
                   int(caption.content.size()));
    TvkSaveParams params;
    params.Format = int16_t(tvkFormatGetIndex("tiff"));
    SafeWrite output;
    ASSERT_TRUE(output.begin(folder.path("x.tif")));
    const auto pages = TVK::create(output, 2, params);
    EXPECT_EQ(pages->add(picture, params), tvkOk);
    EXPECT_EQ(pages->add(picture, params), tvkOk);
    EXPECT_EQ(pages->close(), tvkOk);
    ASSERT_EQ(output.commit(), tvkOk);
    ConvertJob job = jobFor(folder);
    job.format = tvkFormatGetIndex("dcx");
    job.allPages = job.multipage = job.deleteSource = true;
    run(job, false);
    EXPECT_EQ(namesIn(folder), "x.dcx x.tif");
}

TEST(Convert, TakesLayersForPagesOnlyWithAllPages)
{
    const PictureFolder folder;
    folder.add("x.png=3(3)");
    ConvertJob job = jobFor(folder);
    job.allPages = job.multipage = job.deleteSource = true;
    job.format = tvkFormatGetIndex("psd");
    run(job, false);
    for (const char* const extension : {"psd", "psb", "pdd"}) {
        ASSERT_TRUE(QFile::copy(folder.path("x.psd"), folder.path("y.") + extension));
        job.inputs = QStringList(folder.path("y.") + extension);
        job.format = tvkFormatGetIndex("dcx");
        job.deleteSource = false;
        for (const bool allPages : {false, true}) {
            job.allPages = allPages;
            run(job, false);
            EXPECT_EQ(folder.pictures(), (allPages ? "x.psd=3*3 y.dcx=3*3 y." : "x.psd=3*3 y.dcx=3 y.") +
                                             std::string(extension) + "=3*3");
        }
        QFile::remove(folder.path("y.") + extension);
    }
}

TEST(Convert, LeavesOutPlacesOfFacesAfterACrop)
{
    const std::string face =
        std::string("http://ns.adobe.com/xap/1.0/\0", 29) +
        xmpPacket(
            "xmlns:r='http://www.metadataworkinggroup.com/schemas/regions/' "
            "xmlns:a='http://ns.adobe.com/xmp/sType/Area#'",
            "<r:Regions rdf:parseType='Resource'><r:RegionList><rdf:Bag>"
            "<rdf:li rdf:parseType='Resource'><r:Name>Anna</r:Name>"
            "<r:Area a:x='0.25' a:y='0.25' a:w='0.1' a:h='0.1'/></rdf:li></rdf:Bag></r:RegionList>"
            "</r:Regions>");
    for (const char* const action : {"Crop", "Resize"}) {
        PictureFolder folder;
        writeFile(folder.path("x.jpg"), makeJpeg({16, 16, 128, 3, {{0xE1, face}}}));
        ConvertJob job = jobFor(folder);
        job.actions = {{findAction(actions, action), findAction(actions, action)->withDefaults({})}};
        run(job, false);
        const QByteArray output = folder.contents()["x.jpg"];
        EXPECT_TRUE(output.contains("Anna"));
        EXPECT_EQ(output.contains("0.25"), !strcmp(action, "Resize")) << action;
    }
}

TEST(Convert, KeepsOnlyMetadataThatRunAndFormatOptionsAllow)
{
    const std::string xmp =
        std::string("http://ns.adobe.com/xap/1.0/") + '\0' + "<x:xmpmeta>Home</x:xmpmeta>";
    const std::string profile = std::string("ICC_PROFILE\0\1\1", 14) + "Paper";
    const std::string source = makeJpeg({8, 8, 128, 3, {{0xe1, xmp}, {0xe2, profile}, {0xe6, "Serial"}}});
    for (const bool runKeeps : {false, true}) {
        for (const bool formatKeeps : {false, true}) {
            PictureFolder folder;
            writeFile(folder.path("x.jpg"), source);
            ConvertJob job = jobFor(folder);
            job.keepMetadata = job.keepColorProfile = runKeeps;
            job.save.keepXMP = job.save.keepICC = job.save.keepEXIF = formatKeeps;
            run(job, false);
            for (const char* const text : {"Home", "Paper", "Serial"})
                EXPECT_EQ(folder.contents()["x.jpg"].contains(text), runKeeps && formatKeeps)
                    << text << runKeeps << formatKeeps;
        }
    }
}

TEST(Preview, ShowsTheLatestRequest)
{
    ConvertJob job;
    QEventLoop loop;
    QList<int> widths;
    DlgConvertThread preview;
    QObject::connect(&preview, &DlgConvertThread::processFinished, &loop, [&](const Bitmap& result) {
        widths += result.width();
        if (result.width() == 30)
            loop.quit();
    });
    const Bitmap picture(3, 2, tvkTypeRgb);
    for (const int width : {10, 20, 30}) {
        job.actions.clear();
        addAction(job, "Resize", {{"mode", 5}, {"width", width}});
        preview.apply("x.jpg", picture, job.actions);
    }
    loop.exec();
    EXPECT_EQ(widths.last(), 30);
    EXPECT_EQ(picture.width(), 3);
}

}  // namespace
