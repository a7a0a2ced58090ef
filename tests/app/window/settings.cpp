// What the window keeps: from one start to the next, and in scripts.
#include <QScrollArea>
#include <QScrollBar>

#include "app/core/formatlists.h"
#include "tests/app/support/contents.h"
#include "tests/app/support/hold.h"
#include "tests/app/support/mouse.h"
#include "tests/app/window/window.h"

namespace {

class Settings : public Window {
protected:
    void setQuality(int quality)
    {
        open(DlgConvert::OutputPage);
        ui->cbFormat->selectFormatByName("jpeg");
        answer([quality](QWidget* dialog) {
            dialog->findChild<QSpinBox*>("sbJpegQuality")->setValue(quality);
            static_cast<QDialog*>(dialog)->accept();
        });
        click(ui->tbFormatSettings);
    }

    void setUpJob()
    {
        addAction("Mirror");
        setQuality(37);
        ui->rbDstFolder->setChecked(true);
        ui->wDstFolder->setFolder(folder.path("out"));
        ui->cbFilename->setTemplate("n##");
        ui->cbCase->setCurrentIndex(caseNameUpper);
        ui->sbStartIndex->setValue(7);
        ui->cbOverwrite->setCurrentIndex(overwriteSkip);
    }

    void expectJob()
    {
        EXPECT_EQ(ui->gbSettings->title(), "Actions [1/1]");
        EXPECT_EQ(ui->cbOverwrite->currentIndex(), overwriteSkip);
        drop("a.png=3");
        convert();
        EXPECT_EQ(qualityOf("out/N07.jpg"), 37);
    }

    int qualityOf(const QString& name) const
    {
        TVK_LOAD_PARAMS params;
        tvkDefaultLoadParams(&params);
        params.Flags |= tvkLoadJpegQuality;
        Picture picture;
        TvkFileInfo info;
        EXPECT_EQ(tvkLoad(QFile::encodeName(folder.path(name)), &picture, &params, &info), tvkOk);
        return info.JpegQuality;
    }

    void saveAs(const QString& name)
    {
        answerWithFile(folder.path(name));
        click(ui->tbScriptSave);
    }
};

TEST_F(Settings, OutlastTheProgram)
{
    setUpJob();
    restart();
    expectJob();

    ui->cbRestoreInput->setChecked(true);
    ui->cbSaveActions->setChecked(false);
    ui->filter->setText("nothing");
    restart();
    EXPECT_EQ(listed(), "a.png");
    EXPECT_EQ(ui->apActionList->count(), 0);
    EXPECT_EQ(ui->tabWidget->currentIndex(), DlgConvert::ActionsPage);
}

TEST_F(Settings, OfTheOutputNeedNoWideWindow)
{
    ui->tabWidget->setCurrentIndex(DlgConvert::OutputPage);
    const auto* const area = ui->tab_3->findChild<QScrollArea*>();
    const int wide = 1200, narrowest = 1;
    for (const int width : {wide, narrowest, wide}) {
        window->window()->resize(width, 400);
        EXPECT_TRUE(comesTrue([&] {
            const bool areBeside = ui->groupBox_7->y() == ui->groupBox_4->y();
            return areBeside == (width == wide) && area->horizontalScrollBar()->maximum() == 0;
        })) << width;
    }
}

TEST_F(Settings, HaveNoFocusUntilTheUserChoosesOne)
{
    open(DlgConvert::OutputPage);
    ui->cbFormat->setFocus();
    open(DlgConvert::SettingsPage);
    EXPECT_EQ(QApplication::focusWidget(), ui->tabWidget->tabBar());
}

TEST_F(Settings, ComeBackFromAScript)
{
    setUpJob();
    saveAs("job");
    setQuality(90);
    ui->cbFormat->setCurrentIndex(0);
    ui->rbSrcFolder->setChecked(true);
    ui->cbFilename->setTemplate("other");
    ui->cbCase->setCurrentIndex(caseUnchanged);
    ui->sbStartIndex->setValue(1);
    ui->cbOverwrite->setCurrentIndex(overwriteAsk);
    addAction("Crop");

    answerWithFile(folder.path("job.xbs"));
    click(ui->tbScriptLoad);
    EXPECT_EQ(ui->cbScript->count(), 1);
    expectJob();

    // The dialog has asked about "job", which is not the file that would go.
    const QByteArray saved = folder.contents()["job.xbs"];
    setQuality(90);
    answerWithFile(folder.path("job"));
    answerWith("No");
    click(ui->tbScriptSave);
    EXPECT_EQ(folder.contents()["job.xbs"], saved);
}

// Somebody mails a photo from it, and doesn't want the next scans to go the same way.
TEST_F(Settings, OfASecondWindowAreNotForTheHotFolders)
{
    HotFolders::usualWaits = {100, 500};
    const PictureFolder hot;
    ui->cbFilename->setTemplate("{Filename}_scan");
    HotFolderSettings{{{hot.path(), false}}, {}}.save();
    auto first = std::make_unique<HotFolders>();
    first->start();
    restart();
    ui->cbFilename->setTemplate("{Filename}_other");
    ui->cbDelOrg->setChecked(true);
    ui->cbReload->setChecked(true);
    saveAs("other");

    QSignalSpy watching(window->findChild<HotFolders*>(), &HotFolders::watching);
    first.reset();
    ASSERT_TRUE(watching.wait(60000));
    hot.add("a.png=3");
    EXPECT_TRUE(comesTrue([&] { return hot.pictures() == "a.png=3 a_scan.png=3"; }));
    finish();
    restart();
    EXPECT_EQ(ui->cbFilename->currentTemplate(), "{Filename}_scan");
    EXPECT_FALSE(ui->cbDelOrg->isChecked());
    HotFolders::usualWaits = {};
}

TEST_F(Settings, TheLastScriptIsFoundAmongThoseThatAreLeft)
{
    ui->cbReload->setChecked(true);
    saveAs("first");
    saveAs("second");
    restart();
    EXPECT_EQ(ui->cbScript->currentText(), "second.xbs");
    ui->cbScript->setFocus();
    turnWheel(ui->cbScript, {0, -120});  // would replace the whole set-up
    EXPECT_EQ(ui->cbScript->currentText(), "second.xbs");

    QFile::remove(folder.path("second.xbs"));
    restart();
    EXPECT_TRUE(comesTrue([this] { return ui->cbScript->count() == 1; }));
    EXPECT_EQ(ui->cbScript->currentIndex(), -1);
    EXPECT_FALSE(ui->tbScriptDel->isEnabled());
}

TEST_F(Settings, AScriptThatHangsIsWaitedForOrGivenUp)
{
    ui->cbReload->setChecked(true);
    ui->sbStartIndex->setValue(7);
    saveAs("job");
    ui->sbStartIndex->setValue(1);
    Hold hold(folder.path("job.xbs"));
    if (!hold.isHeld())
        GTEST_SKIP() << "no leases on this file system";

    whileWaiting = [](QProgressDialog* box) { click(box->findChild<QPushButton*>()); };
    restart();
    EXPECT_EQ(ui->sbStartIndex->value(), 1);

    whileWaiting = [&](QProgressDialog*) { hold.release(); };
    restart();
    EXPECT_EQ(ui->sbStartIndex->value(), 7);
}

TEST_F(Settings, ADamagedScriptCanBeTakenOffTheList)
{
    saveAs("job");
    restart();
    QFile::resize(folder.path("job.xbs"), 0);
    answerWith("OK");
    QTest::keyClick(ui->cbScript, Qt::Key_Down);
    click(ui->tbScriptDel);
    EXPECT_EQ(ui->cbScript->count(), 0);
}

TEST_F(Settings, AnOldScriptGoesOutAsACommandLine)
{
    writeFile(folder.path("old.xbs"), "swap( bgr )\ncontrast( 20 )\n");
    answerWith("OK");
    window->loadScript(folder.path("old.xbs"));
    drop("a.png=3");
    answerWithFile(folder.path("job.sh"));
    answerWith("Yes");
    click(ui->tbExport);
    EXPECT_EQ(QString(folder.contents()["job.sh"]).simplified().toStdString(),
              "tessivo -contrast 20 -gamma 1 " + folder.path("a.png").toStdString());
}

TEST_F(Settings, StayWhenAScriptMakesNoSense)
{
    setUpJob();
    folder.add("picture.png=3");
    answerWith("OK");
    window->loadScript(folder.path("picture.png"));

    Script script;
    script.actions = {{"Mirror", {}}, {"Unknown", {}}};
    script.output["case"] = 99;
    script.options["overwrite"] = "never";
    ASSERT_TRUE(saveScript(folder.path("odd.xbs"), script));
    window->loadScript(folder.path("odd.xbs"));
    expectJob();
}

// Any other format could replace the sources by something else.
TEST_F(Settings, KeepTheWantedFormat)
{
    Script script;
    script.output["filename"] = "{Filename}";
    script.output["format"] = "TGA";
    const PictureFolder presets;
    ASSERT_TRUE(saveScript(presets.path("tga.xbs"), script));
    script.output["format"] = "HERE_UNKNOWN";
    ASSERT_TRUE(saveScript(presets.path("unknown.xbs"), script));
    setOfferedFormats({"png"});
    restart();
    ui->cbOverwrite->setCurrentIndex(overwriteReplace);
    folder.add("a.png=3");
    for (const bool isFromPreset : {true, false}) {
        if (isFromPreset)
            window->loadScript(presets.path("tga.xbs"));
        else
            restart();
        convertNew({folder.path("a.png")});
        finish();
        EXPECT_TRUE(QFile::remove(folder.path("a.tga")));
    }

    window->loadScript(presets.path("unknown.xbs"));
    drop("a.png=3");
    const QMap<QString, QByteArray> before = folder.contents();
    convertNew({folder.path("a.png")});
    EXPECT_FALSE(window->isRunning());
    answerWith("OK");
    convert();
    EXPECT_EQ(ui->tabWidget->currentIndex(), DlgConvert::OutputPage);
    EXPECT_EQ(folder.contents(), before);

    // The files of the hot folder have waited for a format.
    ui->cbFormat->selectFormatByName("png");
    ui->cbFilename->setTemplate("b");
    convertNew({});
    finish();
    EXPECT_EQ(folder.pictures(), "a.png=3 b.png=3");
}

TEST_F(Settings, AScriptForATargetThatIsNotOfferedReplacesNoSource)
{
    Script script;
    script.output["flickr"] = "true";
    script.output["filename"] = "{Filename}";
    script.options["overwrite"] = overwriteReplace;
    ASSERT_TRUE(saveScript(folder.path("zip.xbs"), script));
    window->loadScript(folder.path("zip.xbs"));
    drop("a.png=3");
    convert();
    EXPECT_TRUE(logs("a_1.png : saved"));
}

TEST_F(Settings, OfAllFormatsReachTheRun)
{
    const TVKSaveSettings before = MySingleton<TVKSettings>::instance().save;
    setUpJob();
    open(DlgConvert::SettingsPage);
    answer([](QWidget* dialog) {
        auto* const quality = dialog->findChild<QSpinBox*>("sbJpegQuality");
        EXPECT_EQ(quality->value(), 37);
        quality->setValue(55);
        dialog->close();
    });
    click(ui->pbLoadSettings);
    drop("a.png=3");
    convert();
    EXPECT_EQ(qualityOf("out/N07.jpg"), 55);
    MySingleton<TVKSettings>::instance().save = before;
}

TEST_F(Settings, TheColourBoxLeavesRotationOn)
{
    ui->cbFormatColor->toggle();
    EXPECT_TRUE(MySingleton<TVKSettings>::instance().load.useEXIFRotation);
    EXPECT_TRUE(ui->cbExifRotate->isChecked());
}

}  // namespace
