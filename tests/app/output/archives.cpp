// Zip archives and gzip streams, checked against unzip.
#include <QAbstractButton>
#include <QApplication>
#include <QMessageBox>
#include <QRandomGenerator>
#include <QTimer>

#include "app/output/archive/archive.h"
#include "app/output/archive/archivedevice.h"
#include "app/output/archive/gzip.h"
#include "app/output/archive/zip/zipio.h"
#include "app/output/targets.h"
#include "tests/app/support/application.h"
#include "tests/app/support/files.h"
#include "tests/app/support/fulldisk.h"
#include "tests/app/support/runs.h"
#include "tests/app/support/secondroad.h"

using trovask::Archive;

namespace {

QByteArray noise(int size)
{
    QRandomGenerator random(1);
    QByteArray bytes(size, '\0');
    std::generate(bytes.begin(), bytes.end(), [&] { return char(random()); });
    return bytes;
}

bool add(Archive& archive, const QString& name, QByteArray data)
{
    return archive.addFile(name, data);
}

class Archives : public Files {
protected:
    void create(const QStringList& names) const
    {
        Archive archive(zip, Archive::ZIP);
        for (const QString& name : names)
            ASSERT_TRUE(add(archive, name, "<" + name.toUtf8() + ">"));
    }
    QString entries() const { return Archive(zip, Archive::ZIP).files().join(' '); }
    bool isSound() const { return runs("unzip", {"-tq", zip}); }

    const QString zip = path("a.zip");
};

TEST_F(Archives, AreReadByUnzipAlsoAfterChanges)
{
    create({"ü/日本.jpg", "b", "c"});
    Archive archive;
    archive.setArchiveName(zip);
    EXPECT_TRUE(add(archive, "d", noise(100000)));
    EXPECT_FALSE(add(archive, "b", "again"));
    EXPECT_FALSE(archive.addFile(path("missing")));
    EXPECT_FALSE(archive.removeFile("x"));
    EXPECT_TRUE(archive.removeFile("b"));
    EXPECT_TRUE(add(archive, "e", ""));
    EXPECT_EQ(entries(), "ü/日本.jpg b c");
    EXPECT_TRUE(archive.close());
    EXPECT_EQ(entries(), "ü/日本.jpg c d e");
    EXPECT_EQ(names(), "a.zip");

    ASSERT_TRUE(runs("unzip", {zip, "-d", path("out")}));
    EXPECT_EQ(read("out/ü/日本.jpg"), "<ü/日本.jpg>");
    EXPECT_TRUE(read("out/d") == noise(100000).toStdString());

    EXPECT_TRUE(archive.removeFiles(archive.files()) && archive.close());
    EXPECT_EQ(read("a.zip"), "");
}

TEST_F(Archives, ANewOneSparesAnotherThatTookItsNameMeanwhile)
{
    Archive archive(zip, Archive::ZIP);
    ASSERT_TRUE(add(archive, "mine", "1"));
    create({"theirs"});
    EXPECT_FALSE(archive.close());
    EXPECT_EQ(entries(), "theirs");
    EXPECT_EQ(names(), "a.zip");
}

TEST_F(Archives, HoldMoreEntriesThanTheOldEndRecordCounts)
{
    // Stored entries: starting a compressor for each takes the sanitizers half a minute.
    const int count = 65540;
    QFile file(zip);
    const zipFile handle = trovask::zipOpenWithIODevice(&file, APPEND_STATUS_CREATE);
    for (int i = 0; i < count; ++i)
        zipOpenNewFileInZip(handle, QByteArray::number(i), nullptr, nullptr, 0, nullptr, 0, nullptr, 0, 0);
    ASSERT_GT(trovask::finishZip(handle, &file, count, "a comment"), 0);
    EXPECT_TRUE(isSound());
    create({"last"});
    EXPECT_TRUE(isSound());
    EXPECT_TRUE(runs("unzip", {"-t", zip, "last"}));
}

TEST_F(Archives, StayAsTheyWereOnAFullDisk)
{
    create({"old"});
    const std::string before = read("a.zip");
    const QByteArray data = noise(200000);
    const auto replace = [&] {
        Archive archive(zip, Archive::ZIP);
        const bool isAdded = add(archive, "new", data);
        return archive.close() && isAdded;
    };
    ASSERT_TRUE(replace());
    const rlim_t size = read("a.zip").size();
    for (const rlim_t room : {rlim_t(50), size / 2, size - 1000, size - 50, size - 1}) {
        write("a.zip", before);
        bool isReplaced;
        {
            const FullDisk full(room);
            isReplaced = replace();
        }
        EXPECT_FALSE(isReplaced) << room;
        EXPECT_TRUE(read("a.zip") == before) << room;
        EXPECT_EQ(names(), "a.zip");
    }
}

TEST_F(Archives, ThatCannotBeReadAreNotWrittenOver)
{
    write("a.zip", "PK damaged");
    Archive archive(zip, Archive::ZIP);
    EXPECT_FALSE(add(archive, "a", "a"));
    archive.close();
    EXPECT_EQ(read("a.zip"), "PK damaged");
}

TEST_F(Archives, AreExtractedWithTheirTimesAndOnlyIntoTheFolder)
{
    const QDateTime time(QDate(2011, 3, 4), QTime(5, 6, 8));
    write("dated", "text");
    QFile dated(path("dated"));
    ASSERT_TRUE(dated.open(QIODevice::ReadWrite) && dated.setFileTime(time, QFile::FileModificationTime));
    dated.close();
    create({"sub/a", "../escaped"});
    Archive archive(zip, Archive::ZIP);
    ASSERT_TRUE(archive.addFile(dated) && archive.close() && dated.remove());

    const QDir out(path("out"));
    EXPECT_FALSE(archive.extractAll(out));
    EXPECT_FALSE(archive.extractFile(path("dated"), out));
    EXPECT_EQ(names(), "a.zip out");
    EXPECT_EQ(read("out/sub/a"), "<sub/a>");
    EXPECT_TRUE(archive.find(path("dated")).extractFile(out, "renamed"));
    EXPECT_EQ(QFileInfo(path("out/renamed")).lastModified(), time);
}

TEST_F(Archives, GiveNoDamagedEntry)
{
    Archive archive(zip, Archive::ZIP);
    ASSERT_TRUE(add(archive, "a", noise(5000)) && archive.close());
    std::string bytes = read("a.zip");
    bytes[2000] ^= 1;
    write("a.zip", bytes);
    write("a", "old");
    EXPECT_FALSE(archive.extractAll(QDir(path(""))));
    EXPECT_EQ(read("a"), "old");
}

TEST_F(Archives, CanHaveAPassword)
{
    Archive archive(zip, Archive::ZIP);
    archive.setPassword("sesame");
    const QByteArray treasure = noise(50000) + QByteArray(50000, 'x');
    ASSERT_TRUE(add(archive, "a", treasure) && add(archive, "b", "") && archive.removeFile("b"));
    ASSERT_TRUE(archive.close());
    EXPECT_TRUE(runs("unzip", {"-t", "-P", "sesame", zip}));
    QByteArray data;
    EXPECT_TRUE(archive.extractFile("a", data));
    EXPECT_TRUE(data == treasure);
    archive.close();
    archive.setPassword("barley");
    EXPECT_FALSE(archive.extractFile("a", data));
}

TEST_F(Archives, KeepWhatAnotherProgramHasEncrypted)
{
    const QByteArray treasure = noise(50000) + QByteArray(50000, 'x');
    for (const char* const name : {"a", "b", "c"})
        write(name, treasure.toStdString());
    ASSERT_TRUE(runs("zip", {"-qj", "-P", "sesame", zip, path("a"), path("b"), path("c")}));
    Archive archive(zip, Archive::ZIP);
    archive.setPassword("sesame");
    ASSERT_TRUE(archive.removeFile("b") && add(archive, "d", "new") && archive.close());
    EXPECT_EQ(entries(), "a c d");
    EXPECT_TRUE(runs("unzip", {"-t", "-P", "sesame", zip}));
    QByteArray data;
    EXPECT_TRUE(archive.extractFile("c", data) && data == treasure);
}

TEST_F(Archives, LiveOnDevicesAndOfferTheirEntriesAsDevices)
{
    QBuffer buffer;
    Archive archive(&buffer, Archive::ZIP);
    EXPECT_TRUE(archive.begin() == archive.end());
    trovask::ArchiveDevice* entry = archive.device("lines");
    ASSERT_TRUE(entry->open(QIODevice::WriteOnly));
    entry->write("one\ntwo");
    EXPECT_TRUE(archive.close());
    EXPECT_FALSE(archive.open());

    Archive reader(&buffer, Archive::NONE);
    entry = reader.begin().device();
    ASSERT_TRUE(entry && entry->open(QIODevice::ReadOnly));
    char line[10];
    EXPECT_EQ(entry->readLine(line, sizeof line), 4);
    EXPECT_STREQ(line, "one\n");
    EXPECT_EQ(entry->size() - entry->pos(), 3);
    EXPECT_STREQ(entry->read(10), "two");
}

TEST_F(Archives, GzipStreamsComeBackOrAreRefused)
{
    using namespace trovask::gzip;
    const QByteArray data = noise(100000) + QByteArray(300000, 'x'), packed = compress(data);
    write("a.gz", packed.toStdString());
    EXPECT_TRUE(runs("gzip", {"-t", path("a.gz")}));
    EXPECT_TRUE(uncompress(packed + compress("second")) == data);
    for (const QByteArray& bad : {packed.chopped(9), packed.chopped(4) + "\xff\xff\xff\x7f", qCompress(data)})
        EXPECT_TRUE(uncompress(bad).isEmpty());
}

TEST(ZipTarget, OneThatHasComeMeanwhileIsNotReplacedUnasked)
{
    const QTemporaryDir folder;
    const QString archive = folder.filePath("all.zip");
    QDir(folder.path()).mkdir("in");
    writeFile(folder.filePath("in/a"), "ours");
    const auto target = createZipTarget(archive, true);
    EXPECT_TRUE(target->confirm(true, nullptr));
    writeFile(archive, "theirs");
    bool isAsked = false;
    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&] {
        if (auto* const box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget())) {
            isAsked = true;
            box->button(QMessageBox::No)->click();
        }
    });
    timer.start(50);
    target->deliver({folder.filePath("in/"), {folder.filePath("in/a")}, true}, nullptr);
    EXPECT_TRUE(isAsked);
    EXPECT_EQ(readFile(archive), "theirs");
}

// What lies below a mount point is hidden once the disk is back.
TEST(ZipTarget, WritesNothingInPlaceOfALostDisk)
{
    const QTemporaryDir folder;
    const QString archive = folder.filePath("share/new/all.zip");
    QDir(folder.path()).mkdir("in");
    writeFile(folder.filePath("in/a"), "ours");
    const OutputTarget::Outputs outputs = {folder.filePath("in/"), {folder.filePath("in/a")}, true};
    std::optional<SecondRoad> share(std::in_place, folder.filePath("disk"), folder.filePath("share"));
    if (!share->isThere())
        GTEST_SKIP() << "nothing can be mounted here";
    const auto target = createZipTarget(archive, true), nextBatch = createZipTarget(archive, true);
    const auto above = createZipTarget(folder.filePath("share/all.zip"), true);
    EXPECT_TRUE(target->confirm(true, nullptr) && above->confirm(true, nullptr));
    share.reset();
    EXPECT_TRUE(nextBatch->confirm(true, nullptr));
    for (OutputTarget* const lost : {target.get(), nextBatch.get()})
        EXPECT_EQ(lost->deliver(outputs, nullptr).state, Delivery::Failed);
    EXPECT_TRUE(QDir(folder.filePath("share")).isEmpty());

    const SecondRoad other(folder.filePath("b"), folder.filePath("c"));  // takes the disk's number
    share.emplace(folder.filePath("disk"), folder.filePath("share"));
    for (OutputTarget* const back : {target.get(), above.get()})
        EXPECT_EQ(back->deliver(outputs, nullptr).state, Delivery::Delivered);
    EXPECT_TRUE(QFile::exists(folder.filePath("disk/new/all.zip")));
}

}  // namespace
