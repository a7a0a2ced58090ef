// Runs whose outputs go to a zip archive, a mail or a server.
#include <QDialogButtonBox>
#include <QPointer>
#include <QSignalSpy>
#include <QStandardPaths>

#include "app/main/hotfolders/hotfolders.h"
#include "app/main/hotfolders/hotfoldersettings.h"
#include "app/main/window/leftquestions.h"
#include "app/output/ftp/dlgftp.h"
#include "app/output/mail/dlgemailsettings.h"
#include "app/output/photoservices/flickr.h"
#include "app/output/photoservices/picasa.h"
#include "app/platform/desktopprogram.h"
#include "app/platform/endsignals.h"
#include "tests/app/support/application.h"
#include "tests/app/support/contents.h"
#include "tests/app/support/fulldisk.h"
#include "tests/app/support/photoserver.h"
#include "tests/app/support/runs.h"
#include "tests/app/support/servers.h"
#include "tests/app/window/window.h"

namespace {

class Targets : public Window {
protected:
    Targets() : m_usualTemporary(qgetenv("TMPDIR"))
    {
        qputenv("TMPDIR", QFile::encodeName(temporary.path()));
    }
    ~Targets() override { qputenv("TMPDIR", m_usualTemporary); }

    void choose(RunSettings::Target kind) const
    {
        ui->cbOutput->setCurrentIndex(ui->cbOutput->findData(kind));
    }

    // The folder that an undelivered run has left.
    QString keptFolder() const
    {
        return QDir(temporary.path()).entryList({"Pexolt_*"}, QDir::Dirs).join(' ');
    }

    // Once the outputs are complete, and before they go.
    void whenDelivering(const std::function<void()>& act) const
    {
        QObject::connect(window->findChild<RunQueue*>(), &RunQueue::began, window,
                         [this, act](BatchRun* run) {
                             QObject::connect(run, &BatchRun::delivering, window, [act](int percent) {
                                 if (percent < 0)
                                     act();
                             });
                         });
    }

    const PictureFolder temporary;

private:
    const QByteArray m_usualTemporary;
};

enum Course { Success, Refusal, SecondFails, Abort, DiskIsFull, WindowCloses };
typedef std::pair<RunSettings::Target, Course> Case;

class HandOvers : public Targets, public testing::WithParamInterface<Case> {
protected:
    void prepareZip(Course course);
    void prepareMail(Course course);
    void prepareFtp(Course course);
    void prepareService(Course course, RunSettings::Target kind);
    std::string arrived() const;

    void abortWhen(const std::function<bool()>& isSilent)
    {
        whileWaiting = [isSilent](QProgressDialog* dialog) {
            if (isSilent())
                click(dialog->findChild<QPushButton*>());
        };
    }

    // The same for targets with a dialog.
    void whenAsked(const QString& button, const std::function<void()>& act)
    {
        answer([act](QWidget*) { act(); });
        answerWith(button);
    }

    void loseSecondOutput() const { EXPECT_TRUE(QFile::remove(temporary.path(keptFolder() + "/b.png"))); }

    const PictureFolder archives;
    std::optional<FullDisk> fullDisk;
    std::optional<MailServer> mail;
    std::optional<FtpServer> ftp;
    std::optional<PhotoServer> service;
};

void HandOvers::prepareZip(Course course)
{
    archives.add("all.zip=9");
    ui->leZIPFile->setText(archives.path("all"));
    answerWith("Yes");
    whenDelivering([this, course] {
        if (course == SecondFails)
            loseSecondOutput();
        else if (course == Abort)
            ui->pbStop->click();
        else if (course == WindowCloses)
            window->requestClose();
        else if (course == DiskIsFull)
            fullDisk.emplace(400);
    });
}

void HandOvers::prepareMail(Course course)
{
    mail.emplace(course == Refusal ? "login full" : course == Abort ? "login silent" : "login");
    mail->accountWithLogin().save("SMTP");
    ui->cbRecipient->setEditText("you@example.org");
    whenAsked("OK", [this, course] {
        if (course == SecondFails)
            loseSecondOutput();
    });
    abortWhen([this] { return mail->hasFallenSilent(); });
}

void HandOvers::prepareFtp(Course course)
{
    ftp.emplace(course == SecondFails ? "cut" : course == Abort ? "silent" : "");
    FtpSite site = ftp->site();
    if (course == Refusal)
        site.password = "wrong";
    DlgFtp::writeList({site}, site.name);
    restart();
    ui->cbFtp->setCurrentText(site.name);
    abortWhen([this] { return ftp->hasFallenSilent(); });
}

void HandOvers::prepareService(Course course, RunSettings::Target kind)
{
    service.emplace();
    PicasaSettings{"me", "password"}.save("Picasa");
    saveFlickrAccounts({{"me", "token"}}, "Flickr");
    restart();
    choose(kind);
    if (kind == RunSettings::PhotoSharing) {
        open(DlgConvert::OutputPage);
        answerWith("OK");
        click(ui->tbFlickrSettings);
    } else {
        ASSERT_TRUE(comesTrue([this] { return ui->cbPicasaAlbum->count() > 0; }));
    }
    const int first = service->requests.size(),
              firstUpload = kind == RunSettings::PhotoAlbum ? first + 2 : first;
    if (course == Refusal)
        service->otherReplies[first] = PhotoServer::reply({}, "403 Forbidden");
    else if (course != Success)
        service->otherReplies[firstUpload + 1] = course == Abort ? "" : PhotoServer::reply({}, "500 Error");
    abortWhen([=] { return course == Abort && service->requests.size() > firstUpload + 1; });
}

std::string HandOvers::arrived() const
{
    if (ftp || service)
        return ftp ? ftp->folder.pictures() : service->folder.pictures();
    if (mail) {
        QFile::remove(mail->folder.path("mail.txt"));
        return mail->folder.pictures();
    }
    if (runs("unzip", {archives.path("all.zip"), "-d", archives.path()}))
        QFile::remove(archives.path("all.zip"));
    return archives.pictures();
}

TEST_P(HandOvers, DeleteSourcesOnlyWhenEveryOutputHasArrived)
{
    const auto [kind, course] = GetParam();
    answerWith("OK");  // to "Delete original"
    if (kind == RunSettings::Zip)
        prepareZip(course);
    else if (kind == RunSettings::Email)
        prepareMail(course);
    else if (kind == RunSettings::Ftp)
        prepareFtp(course);
    else
        prepareService(course, kind);
    if (kind != RunSettings::Zip && (course == Refusal || course == SecondFails)) {
        if (kind == RunSettings::Email)
            answerWith("OK");  // to the reason
        answerWith("Cancel");  // in place of another try
    }

    // A hidden file, two of one name, and one with pages that the run leaves out.
    drop(".a.png=3 b.png=5 sub/b.png=7 pages.png=11(3)");
    choose(kind);
    ui->cbFilename->setTemplate("{Filename}");
    ui->cbDelOrg->setChecked(true);
    ui->cbClear->setChecked(true);
    convert();
    fullDisk.reset();

    SCOPED_TRACE(ui->teLog->toPlainText().toStdString());
    EXPECT_EQ(logs("The password went to"), kind == RunSettings::Email && course != SecondFails);
    if (course == Success) {
        EXPECT_EQ(arrived(), ".a.png=3 b.png=5 b_1.png=7 pages.png=11");
        EXPECT_EQ(folder.pictures(), "pages.png=11*3");
        EXPECT_EQ(logs("The mail to you@example.org has been sent."), kind == RunSettings::Email);
        EXPECT_EQ(keptFolder(), "");
        EXPECT_EQ(listed(), "");
        return;
    }
    const bool isUpload = kind != RunSettings::Zip && kind != RunSettings::Email;
    EXPECT_EQ(arrived(), kind == RunSettings::Zip        ? "all.zip=9"
                         : isUpload && course != Refusal ? ".a.png=3"
                                                         : "");
    EXPECT_EQ(folder.pictures(), ".a.png=3 b.png=5 pages.png=11*3 sub/b.png=7");
    EXPECT_NE(listed(), "");
    EXPECT_TRUE(QFile::exists(temporary.path(keptFolder() + "/b_1.png")));
    EXPECT_TRUE(logs("They are kept in " + temporary.path(keptFolder())));
    EXPECT_FALSE(logs(serverPassword) || logs("to=ken"));
}

std::vector<Case> allCases()
{
    std::vector<Case> cases;
    for (const Course course : {Success, SecondFails, Abort, DiskIsFull, WindowCloses})
        cases.push_back({RunSettings::Zip, course});
    for (const auto kind :
         {RunSettings::Email, RunSettings::Ftp, RunSettings::PhotoAlbum, RunSettings::PhotoSharing}) {
        for (const Course course : {Success, Refusal, SecondFails, Abort})
            cases.push_back({kind, course});
    }
    return cases;
}

INSTANTIATE_TEST_SUITE_P(, HandOvers, testing::ValuesIn(allCases()));

TEST_F(Targets, AnArchiveKeepsFoldersAndSparesASourceThatChanged)
{
    drop("a.png=3 sub/b.png=5");
    folder.add("all.ZIP=9");
    choose(RunSettings::Zip);
    answerWith("OK");  // the name is missing
    convert();
    EXPECT_EQ(ui->teLog->toPlainText(), "");

    ui->leZIPFile->setText("all.ZIP");
    ui->cbKeepFolder->setChecked(true);
    ui->cbDelOrg->setChecked(true);
    ui->cbCore->setChecked(true);
    answerWith("OK");
    answerWith("Yes");
    whenDelivering([this] { folder.add("a.png=30"); });
    convert();
    EXPECT_TRUE(logs("Saving ZIP file...\nall.ZIP: saved\na.png\nThe file has changed"));
    ASSERT_TRUE(runs("unzip", {folder.path("all.ZIP"), "-d", folder.path("x")}));
    QFile::remove(folder.path("all.ZIP"));
    EXPECT_EQ(folder.pictures(), "a.png=30 x/a_result.png=3 x/sub/b_result.png=5");
}

// Not after a night's work.
TEST_F(Targets, AsksForAnArchivesPlaceFirst)
{
    drop("a.png=3");
    folder.add("all.zip=9");
    choose(RunSettings::Zip);
    ui->leZIPFile->setText("all");
    ui->cbClear->setChecked(true);
    answerWith("No");
    convert();
    EXPECT_FALSE(logs("loaded"));
    EXPECT_TRUE(logs("Stopped at: "));
    EXPECT_EQ(keptFolder(), "");
    EXPECT_EQ(listed(), "a.png");
}

TEST_F(Targets, NoBatchOfAHotFolderTakesThePlaceOfAnEarlierOne)
{
    const FtpServer ftp("");
    FtpSite site = ftp.site();
    site.overwrite = true;
    DlgFtp::writeList({site}, site.name);
    restart();
    ui->cbFtp->setCurrentText(site.name);
    ui->leZIPFile->setText("all");
    ui->cbOverwrite->setCurrentIndex(overwriteReplace);
    ui->cbDelOrg->setChecked(true);
    const auto convertBatches = [this](RunSettings::Target kind, const QString& name) {
        choose(kind);
        ui->cbFilename->setTemplate(name);
        for (const QString width : {"3", "5"}) {
            folder.add("a.png=" + width);
            convertNew({folder.path("a.png")});
            finish();
            open(DlgConvert::StatusPage);
            EXPECT_TRUE(logs("'Delete original' option is enabled"));
        }
    };

    convertBatches(RunSettings::Zip, "{Filename}");
    for (const QString name : {"all", "all_1"}) {
        EXPECT_TRUE(runs("unzip", {folder.path(name + ".zip"), "-d", folder.path(name)}));
        QFile::remove(folder.path(name + ".zip"));
    }
    convertBatches(RunSettings::Folder, "n#");
    convertBatches(RunSettings::Folder, "{Filename}_new");  // a new version of one picture
    convertBatches(RunSettings::Ftp, "n#");
    EXPECT_TRUE(logs("They are kept in"));  // the name was taken
    EXPECT_EQ(folder.pictures(), "a.png=5 a_new.png=5 all/a.png=3 all_1/a.png=5 n1.png=3 n1_1.png=5");
    EXPECT_EQ(ftp.folder.pictures(), "n1.png=3");
}

TEST_F(Targets, OnlyAFailedDeliveryLeavesAFolderAndKeepsTheWindowOpen)
{
    drop("a.png=3");
    choose(RunSettings::Zip);
    ui->leZIPFile->setText("all");
    QFile::rename(folder.path("a.png"), folder.path("b.png"));
    convert();
    EXPECT_EQ(keptFolder(), "");
    EXPECT_EQ(folder.pictures(), "b.png=3");

    QFile::rename(folder.path("b.png"), folder.path("a.png"));
    ui->leZIPFile->setText("a.png/all");
    ui->cbClose->setChecked(true);
    convert();
    EXPECT_TRUE(logs("a.png/all.zip could not be written."));
    EXPECT_TRUE(window->isVisible());
    EXPECT_EQ(folder.pictures(), "a.png=3");
}

TEST_F(Targets, ClosingDuringTheConversionDeliversAndDeletesNothing)
{
    drop("a.png=3 b.png=5");
    choose(RunSettings::Zip);
    ui->leZIPFile->setText("all");
    ui->cbDelOrg->setChecked(true);
    for (const bool isClicked : {false, true}) {
        convertNew(QStringList(folder.path("a.png")) + QVector<QString>(5000, folder.path("b.png")).toList());
        ASSERT_TRUE(
            comesTrue([this] { return QFile::exists(temporary.path(keptFolder() + "/b_result.png")); }));
        if (isClicked) {
            answerWith("Stop and close");
            answer([this](QWidget* box) {
                EXPECT_TRUE(static_cast<QMessageBox*>(box)->text().contains(temporary.path(keptFolder())));
                box->close();
            });
            window->window()->close();
        } else {
            closeWindowsForGood();
        }
        finish();
        EXPECT_TRUE(comesTrue([this] { return !window->isVisible(); }));
        EXPECT_EQ(folder.pictures(), "a.png=3 b.png=5");
        QDir(temporary.path(keptFolder())).removeRecursively();
        window->window()->show();
    }
}

TEST_F(Targets, AMailIsAbortedByAnAnswerNotByAKey)
{
    MailServer mail("login silent");
    mail.accountWithLogin().save("SMTP");
    drop("a.png=3");
    choose(RunSettings::Email);
    ui->cbRecipient->setEditText("you@example.org");
    answerWith("OK");
    QStringList answers = {"Keep running", "Abort"};
    whileWaiting = [&](QProgressDialog* dialog) {
        if (!mail.hasFallenSilent() || answers.isEmpty())
            return;
        answerWith(answers.takeFirst());
        if (answers.isEmpty())
            dialog->close();
        else
            QTest::keyClick(dialog, Qt::Key_Escape);
    };
    convert();
    EXPECT_TRUE(answers.isEmpty());
    EXPECT_TRUE(logs("Stopped at: "));
}

// Yesterday's recipient and letter, and the next site in the list, are not meant for them.
TEST_F(Targets, AHotFolderSendsNothingWhereNobodyWantedIt)
{
    const MailServer mail;
    mail.account().save("SMTP");
    SettingsHelper("Email").setValue("recipient", QStringList("yesterday@example.org"));
    SettingsHelper("Email").setValue("subject", "The party yesterday");
    SettingsHelper("Email").setValue("text", "Dear Zoe, yesterday");
    DlgFtp::writeList({{"next", "127.0.0.1", {}, {}, 21, {}}}, "next");
    folder.add("a.png=3");
    for (const auto& [kind, reason] : {std::pair(RunSettings::Email, "The recipient is missing."),
                                       std::pair(RunSettings::Ftp, "The FTP site is missing.")}) {
        choose(kind);
        restart();
        convertNew({folder.path("a.png")});
        EXPECT_FALSE(window->isRunning());
        open(DlgConvert::StatusPage);
        EXPECT_TRUE(comesTrue([this, reason = reason] { return logs(reason); }));
    }

    choose(RunSettings::Email);
    ui->cbRecipient->setEditText("you@example.org");
    ASSERT_TRUE(comesTrue([this] { return !window->findChild<RunQueue*>()->holdsBack(); }));
    finish();
    EXPECT_TRUE(mail.folder.contents()["mail.txt"].contains("you@example.org"));
    EXPECT_FALSE(mail.folder.contents()["mail.txt"].contains("yesterday"));
    EXPECT_TRUE(mail.folder.contents()["mail.txt"].endsWith("\nRavinex\n"));  // without a text
    EXPECT_EQ(SettingsHelper("Email").value("text"), "Dear Zoe, yesterday");
}

// Nobody may look for days.
TEST_F(Targets, AnUndeliveredBatchStaysInSightUntilSomebodyHasSeenIt)
{
    folder.add("a.png=3");
    const auto convertBatch = [this](const QString& archive) {
        choose(RunSettings::Zip);
        ui->leZIPFile->setText(archive);
        convertNew({folder.path("a.png")});
        finish();
        return ui->lError->text() + (ui->lError->isHidden() ? " hidden" : "");
    };
    open(DlgConvert::OutputPage);
    EXPECT_EQ(convertBatch("a.png/none"), "1");
    EXPECT_EQ(convertBatch("a.png/none"), "2");
    EXPECT_EQ(convertBatch("all"), "2");
    restart();
    const QStringList kept = keptFolder().split(' ');
    ASSERT_EQ(kept.size(), 2);
    EXPECT_EQ(convertBatch("all"), "2");

    answer([&](QWidget* box) {
        EXPECT_TRUE(static_cast<QMessageBox*>(box)->text().contains(kept[1]));
        closeWindowsForGood();  // nobody has read it
    });
    window->window()->close();
    EXPECT_TRUE(window->isVisible());
    ASSERT_TRUE(comesTrue([this] { return !window->isVisible(); }));
    restart();
    open(DlgConvert::StatusPage);
    EXPECT_TRUE(comesTrue([&] { return logs(kept[0]) && logs(kept[1]); }));
    open(DlgConvert::OutputPage);
    EXPECT_EQ(convertBatch("all"), "0 hidden");
    restart();
    EXPECT_FALSE(ui->tabWidget->isTabEnabled(DlgConvert::StatusPage));
}

// Its next scans would wait all night.
TEST_F(Targets, NoQuestionThatNobodyAnswersHoldsUpAHotFolder)
{
    const FtpServer server("");
    FtpSite site = server.site();
    site.password = "wrong";
    DlgFtp::writeList({site}, site.name);
    SettingsHelper("Email").setValue("recipient", QStringList("you@example.org"));
    const int usualPatience = std::exchange(LeftQuestions::patience, 100);
    for (const auto kind : {RunSettings::Folder, RunSettings::Ftp, RunSettings::Email}) {
        SCOPED_TRACE(kind);
        const PictureFolder hot;
        restartWithHotFolder(hot.path());
        drop("a.png=3 b.png=5");
        folder.add("a_result.png=7");
        folder.add("b_result.png=9");
        choose(kind);
        ui->cbFtp->setCurrentText(site.name);
        ui->cbOverwrite->setCurrentIndex(overwriteAsk);
        answer([&](QWidget* question) {  // and goes home
            hot.add("scan.png=11");
            ui->cbOutput->setCurrentIndex(RunSettings::Folder);  // for the batch
            ASSERT_TRUE(
                comesTrue([question = QPointer(question)] { return !question || question->isHidden(); }));
        });
        convert();
        EXPECT_TRUE(comesTrue([&] { return QFile::exists(hot.path("scan_result.png")); }));
        finish();
        open(DlgConvert::StatusPage);
        SCOPED_TRACE(ui->teLog->toPlainText().toStdString());
        EXPECT_TRUE(logs("Nobody has answered"));
        if (kind == RunSettings::Folder) {
            EXPECT_EQ(folder.pictures(),
                      "a.png=3 a_result.png=7 a_result_1.png=3 b.png=5 b_result.png=9 b_result_1.png=5");
        } else {
            EXPECT_TRUE(QFile::exists(temporary.path(keptFolder() + "/b_result.png")));
            EXPECT_TRUE(logs("They are kept in"));
            EXPECT_EQ(ui->lError->text(), "1");
            QDir(temporary.path(keptFolder())).removeRecursively();
        }
    }
    LeftQuestions::patience = usualPatience;
}

TEST_F(Targets, AQuestionStaysOpenWhenOnlyOutputsOfItsRunAreNew)
{
    folder.add("a.png=3");
    folder.add("b.png=5");
    folder.add("b_result.png=9");
    restartWithHotFolder(folder.path());
    auto* const hotFolders = window->findChild<HotFolders*>();
    drop("a.png=3 b.png=5");
    ui->cbOverwrite->setCurrentIndex(overwriteAsk);
    const int usualPatience = std::exchange(LeftQuestions::patience, 100);
    answer([&](QWidget* question) {
        EXPECT_TRUE(comesTrue([&] {
            hotFolders->look();
            return hotFolders->haveNewFiles();
        }));
        QTest::qWait(1500);
        EXPECT_TRUE(question->isVisible());
        question->close();
    });
    convert();
    LeftQuestions::patience = usualPatience;
    EXPECT_FALSE(logs("Nobody has answered"));
}

// Hundreds may come in a night, each with a window that waits for somebody.
TEST_F(Targets, AHotFolderOpensNoMailClient)
{
    SettingsHelper("Email").setValue("default", true);
    choose(RunSettings::Email);
    ui->cbRecipient->setEditText("you@example.org");
    folder.add("a.png=3");
    convertNew({folder.path("a.png")});
    EXPECT_FALSE(window->isRunning());
    open(DlgConvert::StatusPage);
    EXPECT_TRUE(comesTrue([this] { return logs("The default mail client opens a window for every mail"); }));
}

TEST_F(Targets, AMailThatFailsIsMendedWithoutAnotherRun)
{
    const MailServer mail("");
    drop("a.png=3");
    choose(RunSettings::Email);
    ui->cbRecipient->setEditText("you@example.org");
    answerWith("OK");
    answerWith("OK");  // to what is missing
    answer([](QWidget* dialog) {
        // Later, for the dialog that follows cannot be answered from within this answer.
        QTimer::singleShot(0, dialog->findChild<QPushButton*>("pbSMTP"), &QPushButton::click);
    });
    answer([&mail](QWidget* settings) {
        static_cast<DlgEmailSettings*>(settings)->set(mail.account());
        settings->findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->click();
    });
    answerWith("OK");
    convert();
    EXPECT_TRUE(QFile::remove(mail.folder.path("mail.txt")));
    EXPECT_EQ(mail.folder.pictures(), "a_result.png=3");
    EXPECT_EQ(keptFolder(), "");
    EXPECT_FALSE(ui->lError->isVisible());
}

// With the outputs that are there: the sources are gone, and could not be converted again.
TEST_F(Targets, AnUploadThatFailsIsMendedWithoutAnotherRun)
{
    const FtpServer server("cut");
    FtpSite site = server.site();
    site.password = "wrong";
    DlgFtp::writeList({{"other", "127.0.0.1", {}, {}, 1, {}}, site}, "other");
    restart();
    drop("a.png=3 b.png=5");
    choose(RunSettings::Ftp);
    ui->cbFtp->setCurrentText(site.name);
    whenDelivering([this] { QFile::remove(folder.path("a.png")); });
    answer([](QWidget* box) { EXPECT_TRUE(static_cast<QMessageBox*>(box)->text().contains("530 ")); });
    answerWith("Settings...");
    answer([](QWidget* editor) {
        editor->findChild<QLineEdit*>("lePasswd")->setText(serverPassword);
        editor->findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->click();
    });
    answerWith("Try again");  // the disk was full
    convert();
    EXPECT_EQ(server.folder.pictures(), "a_result.png=3 b_result.png=5");
    EXPECT_EQ(keptFolder(), "");
    EXPECT_FALSE(ui->lError->isVisible());
}

TEST_F(Targets, ScriptsAndSettingsBringBackTheChosenOneAndNoOther)
{
    EXPECT_EQ(ui->cbOutput->count(), 4);
    DlgFtp::writeList({{"one", "1", {}, {}, 21, {}}, {"two", "2", {}, {}, 21, {}}}, "one");
    restart();
    const auto chosen = [this] {
        const QComboBox* const box = ui->stackedWidget->currentWidget()->findChild<QComboBox*>();
        return ui->cbOutput->currentText() + ' ' + (box ? box->currentText() : ui->leZIPFile->text());
    };
    const auto load = [this](const char* target, const QString& value) {
        Script script;
        script.output[target] = value;
        ASSERT_TRUE(saveScript(folder.path("in.xbs"), script));
        window->loadScript(folder.path("in.xbs"));
    };
    const struct {
        const char *target, *value, *shown;
    } cases[] = {
        {"email", "a@x", "E-Mail a@x"}, {"email", "b@x", "E-Mail b@x"}, {"email", "a@x", "E-Mail a@x"},
        {"archive", "~/a", "ZIP ~/a"},  {"ftp", "two", "FTP two"},
    };
    for (const auto& c : cases) {
        load(c.target, c.value);
        restart();
        EXPECT_EQ(chosen(), c.shown);
        const QString saved = folder.path("out.xbs");
        answerWithFile(saved);
        click(ui->tbScriptSave);
        EXPECT_EQ(loadScript(saved).value().output.value(c.target).toString(), c.value);
        QFile::remove(saved);
    }

    load("ftp", "unknown");
    drop("a.png=3");
    answerWith("OK");
    convert();
    EXPECT_EQ(ui->teLog->toPlainText(), "");
    window->argMessage({"-output=" + folder.path()});
    EXPECT_EQ(ui->cbOutput->currentText(), "Folder");
}

TEST_F(Targets, TheContextMenuEntryLeavesFoldersToTheFileManager)
{
    const QByteArray usualFolders = qgetenv("XDG_DATA_DIRS");
    QDir().mkpath(folder.path("applications"));
    writeFile(
        folder.path("applications/manager.desktop"),
        "[Desktop Entry]\nType=Application\nName=Files\nExec=/bin/true %U\nMimeType=inode/directory;\n");
    ASSERT_TRUE(runs("update-desktop-database", {folder.path("applications")}));
    qputenv("XDG_DATA_DIRS", QFile::encodeName(folder.path()));

    const QString entry =
        QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation) + "/ravinex-folder.desktop";
    for (const bool isWanted : {true, false}) {
        open(DlgConvert::SettingsPage);
        click(ui->cbConvert);
        ASSERT_TRUE(comesTrue([this] { return ui->cbConvert->isEnabled(); }));
        restart();
        EXPECT_EQ(ui->cbConvert->isChecked(), isWanted);
        EXPECT_EQ(runs("desktop-file-validate", {entry}), isWanted);
        EXPECT_EQ(defaultApplication("inode/directory"), "manager.desktop");
    }
    qputenv("XDG_DATA_DIRS", usualFolders);
}

// Without knowing the file manager, the entry could make the program the opener of all folders.
TEST_F(Targets, TheContextMenuStaysAsItIsWhileTheFileManagerIsNotKnown)
{
    const QByteArray usualPath = qgetenv("PATH");
    writeFile(folder.path("xdg-mime"), "#!/bin/sh\nexit 1\n");
    QFile::setPermissions(folder.path("xdg-mime"), QFile::ReadOwner | QFile::ExeOwner);
    qputenv("PATH", QFile::encodeName(folder.path()) + ':' + usualPath);
    open(DlgConvert::SettingsPage);
    answerWith("OK");
    click(ui->cbConvert);
    EXPECT_TRUE(comesTrue([this] { return ui->cbConvert->isEnabled(); }));
    EXPECT_FALSE(ui->cbConvert->isChecked());
    qputenv("PATH", usualPath);
}

}  // namespace
