// Uploads to a real FTP server, and the list of sites.
#include <QLineEdit>

#include "app/output/ftp/dlgftp.h"
#include "app/output/ftp/ftpuploader.h"
#include "tests/app/output/output.h"
#include "tests/app/support/servers.h"
#include "tests/app/support/widgets.h"

namespace {

class Ftp : public Output {
protected:
    QString upload(const FtpSite& site, const QStringList& files)
    {
        const Delivery delivery = FtpUploader().upload(site, files, folder.path() + '/');
        EXPECT_EQ(delivery.state == Delivery::Delivered, delivery.reason.isEmpty());
        return delivery.reason;
    }
};

TEST_F(Ftp, MakesTheFoldersThatItNeeds)
{
    FtpServer server;
    const QStringList files = add({"#a%41;é .png=3", "sub/deep/b.png=5", "c.png=7"});
    FtpSite site = server.site();
    site.host = "ftp://127.0.0.1:1/other";
    for (const QString path : {"", "/from root/x", "relative/"}) {
        site.path = path;
        site.passive = !path.isEmpty();
        EXPECT_EQ(upload(site, files), "");
        const auto sent = folder.contents();
        for (const QString& name : sent.keys())
            EXPECT_TRUE(server.folder.contents()[QDir::cleanPath("./" + path + '/' + name)] == sent[name]);
    }
    EXPECT_EQ(server.folder.contents().size(), 9);
}

TEST_F(Ftp, OnlyAWholeFileGetsItsName)
{
    const QStringList files = add({"a.png=3", "sub/b.png=5"});
    const struct {
        const char* quirks;
        bool overwrite;
        const char *reason, *pictures;
    } cases[] = {
        {"", false, "The file called sub/b.png already exists.", "a.png=3 sub/b.png=9"},
        {"nolist", false, "The file called sub/b.png already exists.", "a.png=3 sub/b.png=9"},
        {"nolist nosize", false, "The server does not tell", "sub/b.png=9"},
        {"", true, "", "a.png=3 sub/b.png=5"},
        {"strict", true, "", "a.png=3 sub/b.png=5"},
        {"cut", true, "Unable to upload the file sub/b.png: 452", "a.png=3 sub/b.png=9"},
        {"short", true, "Unable to upload the file a.png: The server has kept", "sub/b.png=9"},
        {"short dropbox", false, "Unable to upload the file a.png: The server has kept",
         "a.png=0 sub/b.png=9"},
        {"dropbox", false, "The file called sub/b.png already exists.", "a.png=3 sub/b.png=9"},
        {"norename nosize", false, "The file called sub/b.png already exists.", "a.png=3 sub/b.png=9"},
        {"norename", true, "Unable to upload the file sub/b.png: 550 Failure", "a.png=3 sub/b.png=9"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.quirks);
        FtpServer server(c.quirks);
        server.folder.add("sub/b.png=9");
        FtpSite site = server.site();
        site.overwrite = c.overwrite;
        EXPECT_EQ(upload(site, files).left(*c.reason ? int(strlen(c.reason)) : -1), c.reason);
        EXPECT_EQ(server.folder.pictures(), c.pictures);
    }
}

TEST_F(Ftp, ADropBoxGetsNoSecondCopyOfEveryBatch)
{
    const FtpServer server("final");
    for (const QString name : {"a.png", "b.png", "c.png"})
        EXPECT_EQ(upload(server.site(), add({name + "=3"})), "");
    EXPECT_EQ(server.folder.contents().size(), 4);
}

TEST_F(Ftp, AnotherTrySendsWhatIsMissing)
{
    const QStringList files = add({"a.png=3", "b.png=5"});
    FtpServer dying("dies"), server;
    EXPECT_TRUE(upload(dying.site(), files).startsWith("Unable to upload the file b.png: "));
    EXPECT_EQ(dying.folder.contents().keys().filter(".png"), QStringList("a.png"));
    EXPECT_EQ(FtpUploader().upload(server.site(), files, {}, {files[0]}).state, Delivery::Delivered);
    EXPECT_EQ(server.folder.pictures(), "b.png=5");
}

TEST_F(Ftp, NoFileReplacesAnotherOfTheSameUpload)
{
    const struct {
        const char *quirks, *first, *pictures;
        bool isDelivered;
    } cases[] = {
        {"", "sub/A.png=3", "sub/A.png=3 sub/a.png=5", true},
        {"nocase", "sub/A.png=3", "sub/a.png=3", false},
        {"nocase", "Sub/a.png=3", "sub/a.png=3", false},
    };
    for (const auto& c : cases) {
        FtpServer server(c.quirks);
        server.folder.add("sub/a.png=9");
        FtpSite site = server.site();
        site.overwrite = true;
        EXPECT_EQ(upload(site, add({c.first, "sub/a.png=5"})).isEmpty(), c.isDelivered);
        EXPECT_EQ(server.folder.pictures(), c.pictures);
    }
}

TEST_F(Ftp, TellsWhyItFailedAndNoTextAddsACommand)
{
    FtpServer server;
    server.folder.add("old.png=9");
    const QStringList files = add({"a.png=3"});
    const struct {
        std::function<void(FtpSite&)> spoil;
        const char* reason;
    } cases[] = {
        {[](FtpSite& site) { site.port = 1; }, "host name is correct"},
        {[](FtpSite& site) { site.password = "wrong"; }, "password is correct.\n530 "},
        {[](FtpSite& site) { site.password += "\r\nDELE old.png"; }, "password is correct"},
        {[](FtpSite& site) { site.user += "\r\nNOOP"; }, "password is correct"},
        {[](FtpSite& site) { site.path = "old.png/x"; }, "Unable to go to folder old.png/x"},
        {[](FtpSite& site) { site.path = "x\r\nDELE old.png"; }, "Unable to go to folder"},
    };
    for (const auto& c : cases) {
        FtpSite site = server.site();
        c.spoil(site);
        const QString reason = upload(site, files);
        EXPECT_TRUE(reason.contains(c.reason)) << reason.toStdString();
    }
    const FtpServer full("full");
    writeFile(folder.path("large"), std::string(32 << 20, 'x'));
    const QString reason = upload(full.site(), {folder.path("large")});
    EXPECT_TRUE(reason.contains("426 ")) << reason.toStdString();
    EXPECT_EQ(full.folder.pictures(), "");

    EXPECT_TRUE(upload(server.site(), add({"x\r\nDELE old.png=3"})).contains("control character"));
    EXPECT_EQ(server.folder.pictures(), "old.png=9");

    EXPECT_EQ(upload(server.site(), QStringList("gone") + files), "The file called gone doesn't exist.");
    EXPECT_EQ(server.folder.pictures(), "a.png=3 old.png=9");
}

TEST_F(Ftp, TheEditorSavesUnderTheGivenName)
{
    QVector<FtpSite> sites(20);
    for (int i = 0; i < sites.size(); ++i)
        sites[i] = {QString(QChar('A' + i)), "host" + QString::number(i), "user", "pass word", 2121, {}};
    sites[19].host = "ftp://ann:secret@host/pub";
    DlgFtp::writeList(sites, "C");

    onDialog([](QWidget* dialog) {
        auto* const host = dialog->findChild<QLineEdit*>("leHost");
        EXPECT_EQ(host->text(), "host2");
        for (const QString name : {"B", "new"}) {
            host->setText("host of " + name);
            onDialog([name](QWidget* question) {
                question->findChild<QComboBox*>()->setEditText(name);
                press(question, QDialogButtonBox::Ok);
            });
            dialog->findChild<QAbstractButton*>("tbSave")->click();
        }
        dialog->findChild<QComboBox*>("cbName")->setCurrentText("A");
        dialog->findChild<QAbstractButton*>("tbDel")->click();
        press(dialog, QDialogButtonBox::Cancel);
    });
    EXPECT_FALSE(DlgFtp(nullptr).showDialog());

    sites = DlgFtp::readList();
    ASSERT_EQ(sites.size(), 20);
    EXPECT_EQ(sites[0].host + ", " + sites[1].host + ", " + sites[2].host, "host of new, host of B, host2");
    EXPECT_EQ(sites[1].port, 2121);
    EXPECT_EQ(sites[19].host, "ftp://host/pub");
    EXPECT_EQ(sites[19].password, "pass word");
}

TEST_F(Ftp, TheDialogUploadsReducedCopies)
{
    FtpServer server;
    FtpSite site = server.site();
    site.resize = true;
    site.width = 20;
    DlgFtp::writeList({site}, site.name);
    onDialog([](QWidget* dialog) {
        press(dialog, QDialogButtonBox::Ok);
        dialog->close();
    });
    DlgFtp(nullptr).showDialog(add({"sub/a.png=40", "b.jpg=10"}));
    EXPECT_EQ(server.folder.pictures(), "a.png=20 b.jpg=10");
    EXPECT_EQ(folder.pictures(), "b.jpg=10 sub/a.png=40");
}

}  // namespace
