// Whatever happens in a run, no picture is lost. Every picture here has a width of its own, by which it is
// found again: "out/a.jpg=3".
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QDirIterator>
#include <QTemporaryDir>
#include <functional>

#include "app/convert/convertthread.h"
#include "app/convert/dlgconvertthread.h"
#include "app/convert/registry.h"
#include "libtvk/formats/pngchunks.h"
#include "tests/app/support/program.h"
#include "tests/formats/tifffile.h"
#include "tests/support/picture.h"

namespace {

const ActionRegistry actions = createActions();

QByteArray number(uint32_t value)
{
    const char bytes[4] = {char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
    return QByteArray(bytes, 4);
}

// A PNG file of three pictures; the data of a damaged one is missing.
void addAnimation(const QString& path, int width, bool isLastDamaged)
{
    const int count = 3;
    PngBytes file = pngNewFile();
    const auto add = [&](const char(&type)[5], const QByteArray& data) {
        pngAddChunk(&file, pngType(type), data.data(), size_t(data.size()));
    };
    const QByteArray size = number(uint32_t(width)) + number(1);
    add("IHDR", size + QByteArray("\10\0\0\0\0", 5));
    add("acTL", number(uint32_t(count)) + number(0));
    uint32_t sequence = 0;
    for (int i = 0; i < count; ++i) {
        const QByteArray row = qCompress(QByteArray(1, '\0') + QByteArray(width, char(50 * i))).mid(4);
        add("fcTL", number(sequence++) + size + number(0) + number(0) + QByteArray(6, '\0'));
        const QByteArray data = i == count - 1 && isLastDamaged ? QByteArray() : row;
        if (i == 0)
            add("IDAT", data);
        else
            add("fdAT", number(sequence++) + data);
    }
    add("IEND", {});
    QFile target(path);
    ASSERT_TRUE(target.open(QIODevice::WriteOnly));
    target.write(reinterpret_cast<const char*>(file.data()), qint64(file.size()));
}

void addRawFile(const QString& path, uint32_t width)
{
    QFile target(path);
    ASSERT_TRUE(target.open(QIODevice::WriteOnly));
    target.write(QByteArray::fromStdString(file(
        {width, 1}, Bytes(width, 'x'), {{TiffNewSubfileType, Long, {1}}, {TiffSubDirectories, Long, {8}}})));
}

class Folder {
public:
    QString path(const QString& name = {}) const { return m_folder.filePath(name); }

    // "a.png=3" is a picture of that width, in the format of its name. "(3)" behind it stands for a file of
    // three pictures, "(!)" for one whose last picture is damaged, "(raw)" for a camera's file with a
    // preview.
    void add(const QString& picture) const
    {
        const QString name = picture.section('=', 0, 0);
        const int width = picture.section('=', 1).section('(', 0, 0).toInt();
        QDir().mkpath(QFileInfo(path(name)).path());
        if (picture.endsWith("(raw)"))
            return addRawFile(path(name), uint32_t(width));
        if (picture.endsWith(')'))
            return addAnimation(path(name), width, picture.endsWith("(!)"));
        Picture bitmap;
        paint(&bitmap, tvkTypeRgb, width, 2);
        TVK_SAVE_PARAMS params;
        tvkDefaultSaveParams(&params);
        params.Format =
            int16_t(tvkFormatGetIndex(name.endsWith(".png", Qt::CaseInsensitive) ? "png" : "jpeg"));
        ASSERT_EQ(tvkSave(QFile::encodeName(path(name)), &bitmap, &params), tvkOk);
    }

    // All files by their names, hidden ones too.
    QMap<QString, QByteArray> contents() const
    {
        QMap<QString, QByteArray> files;
        QDirIterator file(path(), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
        while (file.hasNext()) {
            QFile content(file.next());
            content.open(QIODevice::ReadOnly);
            files[QDir(path()).relativeFilePath(file.filePath())] = content.readAll();
        }
        return files;
    }

    // A file of several pictures shows their number too: "a.png=3*2".
    std::string pictures() const
    {
        QStringList found;
        for (const QString& name : contents().keys()) {
            TvkFileInfo info;
            tvkFileInformation(QFile::encodeName(path(name)), -1, 0, &info);
            found += name + '=' + QString::number(info.Width);
            if (info.NumberOfImages > 1)
                found.last() += '*' + QString::number(info.NumberOfImages);
        }
        return found.join(' ').toStdString();
    }

private:
    QTemporaryDir m_folder;
};

// Carries out the job on one thread or on several. What stops it gets each result of a save.
ConvertThread::Counts run(const ConvertJob& job, bool isConcurrent, std::function<bool(int)> stops = nullptr)
{
    ConvertThread thread(job);
    QEventLoop loop;
    QObject::connect(&thread, &ConvertThread::finished, &loop, &QEventLoop::quit);
    QObject::connect(&thread, &ConvertThread::concurrentFinished, &loop, &QEventLoop::quit);
    QObject::connect(&thread, &ConvertThread::overwriteQuestion, &thread, &ConvertThread::stop);
    QObject::connect(&thread, &ConvertThread::saved, &loop,
                     [&](int, const QString&, const ConvertThread::MapInfo&, int result) {
                         if (stops && stops(result))
                             thread.stop();
                     });
    if (isConcurrent && thread.concurrentInitialize().result())
        thread.concurrentExecute(4);
    else
        thread.start();
    loop.exec();
    return thread.counts();
}

// All files of the folder become JPEG files beside them.
ConvertJob jobFor(const Folder& folder)
{
    ConvertJob job;
    for (const QString& name : folder.contents().keys())
        job.inputs += folder.path(name);
    job.format = tvkFormatGetIndex("jpeg");
    job.nameTemplate = "{Filename}";
    job.useRecycleBin = false;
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
    {"counted in each folder", "a$$.png=3 b.png=5 c/d.png=7", [](auto& job) { job.nameTemplate += "_$$"; },
     "a$$.png=3 a$$_01.jpg=3 b.png=5 b_02.jpg=5 c/d.png=7 c/d_01.jpg=7", "3 0 0 3"},
    {"all pages", "x.png=3(3)", [](auto& job) { job.allPages = job.deleteSource = true; },
     "x.jpg=3 x_1.jpg=3 x_2.jpg=3", "3 0 0 1"},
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

TEST_P(Runs, LoseNothingAndAgree)
{
    Folder folders[2];
    for (const bool isConcurrent : {false, true}) {
        const Folder& folder = folders[isConcurrent];
        for (const QString& picture : QString(GetParam().before).split(' '))
            folder.add(picture);
        ConvertJob job = jobFor(folder);
        GetParam().change(job);
        const ConvertThread::Counts counts = run(job, isConcurrent);
        EXPECT_EQ(folder.pictures(), GetParam().after);
        EXPECT_EQ(QString("%1 %2 %3 %4")
                      .arg(counts.saves)
                      .arg(counts.overwritten)
                      .arg(counts.skipped)
                      .arg(counts.convertedSources.size())
                      .toStdString(),
                  GetParam().counts);
    }
    EXPECT_EQ(folders[0].contents(), folders[1].contents());
}

INSTANTIATE_TEST_SUITE_P(, Runs, testing::ValuesIn(cases));

TEST(Convert, StopsWithoutLoss)
{
    for (const bool isConcurrent : {false, true}) {
        Folder folder;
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

TEST(Convert, StopsWhileItAsks)
{
    Folder folder;
    folder.add("x.jpg=3");
    const auto before = folder.contents();
    ConvertJob job = jobFor(folder);
    job.overwriteMode = overwriteAsk;
    run(job, false);
    EXPECT_EQ(folder.contents(), before);
}

TEST(Convert, KeepsSourcesWhenNothingCanBeWritten)
{
    Folder folder;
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
