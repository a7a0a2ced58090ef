// The small dialogs and widgets around the main window, and what they store.
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QScreen>
#include <QTextEdit>
#include <QTreeWidget>
#include <QtTest>
#include <csignal>

#include "app/core/formatlists.h"
#include "app/core/settings/generalsettings.h"
#include "app/core/settings/tvksettings.h"
#include "app/formatdlg/formatsettings.h"
#include "app/main/hotfolders/dlghotfolder.h"
#include "app/panels/widgets/dlgask.h"
#include "app/panels/widgets/metadata/templatemodel.h"
#include "app/panels/widgets/metadata/templatewidget.h"
#include "app/panels/widgets/mytoolbuttonmenu.h"
#include "app/panels/widgets/scrollpage.h"
#include "app/platform/endsignals.h"
#include "libtvk/api/formats.h"
#include "tests/app/support/program.h"
#include "tests/app/support/widgets.h"

namespace {

// Drives real widgets with clicks and keys, then checks what they return, show and store. A
// handler is passed to onDialog before the call that opens a modal dialog, because that call
// returns only after the handler has closed it. General settings and template presets sit in
// process-wide singletons, so the fixture resets them between tests. Many results are flattened
// into one string, so a single comparison covers names, values and order.
typedef QDialogButtonBox Box;

class Dialogs : public testing::Test {
protected:
    void SetUp() override
    {
        // The settings object outlives a test. Clearing the store is not enough: loading from the
        // empty store also drops values still held in memory.
        m_general.store().clear();
        m_general.load(m_general.store());
    }
    // The next test that uses presets gets a newly built manager instead of this test's model.
    void TearDown() override { MySingleton<TemplateManager>::destroy(); }

    GeneralSettings& m_general = MySingleton<GeneralSettings>::instance();
};

// Without a button it is the Escape key.
void leave(QWidget* dialog, Box::StandardButton button)
{
    // NoButton is zero, so it takes the Escape branch.
    if (button)
        press(dialog, button);
    else
        QTest::keyClick(dialog, Qt::Key_Escape);
}

void click(const QWidget* parent, const char* button)
{
    // A button that is disabled ignores click(), and a name that is not found gives a null pointer
    // here.
    parent->findChild<QAbstractButton*>(button)->click();
}

TEST_F(Dialogs, QuestionsRememberTheAnswerThatWasGiven)
{
    typedef std::function<int(unsigned)> Ask;
    const Ask show4 = [](unsigned flag) { return DlgAsk::show4(nullptr, "?", flag); };
    const Ask show3 = [](unsigned flag) { return DlgAsk::show3(nullptr, "?", flag); };
    const auto show = [](DlgAsk::Type type) -> Ask {
        return [type](unsigned flag) { return DlgAsk::show(nullptr, "?", flag, type); };
    };
    // A ticked Cancel is not remembered by show4 and show3, but it is by show with OkCancel.
    // Escape counts as Cancel, and with the Ok type that answer is remembered too.
    const struct {
        Ask ask;
        Box::StandardButton button;
        bool isTicked, isRemembered;
    } cases[] = {
        {show4, Box::Ok, true, true},
        {show4, Box::Ok, false, false},
        {show4, Box::Cancel, true, false},
        {show4, Box::NoButton, true, false},
        {show3, Box::No, true, true},
        {show3, Box::Cancel, true, false},
        {show(DlgAsk::YesNoCancel), Box::Yes, true, true},
        {show(DlgAsk::OkCancel), Box::Cancel, true, true},
        {show(DlgAsk::OkNoCancel), Box::No, false, false},
        {show(DlgAsk::Ok), Box::NoButton, true, true},
    };
    unsigned flag = 1;
    for (const auto& turn : cases) {
        // Shifting before use gives the cases the flags 2, 4, 8 and so on, so no case finds an
        // answer stored by an earlier one. Bit 1 stays free for the combined flag below.
        SCOPED_TRACE(flag <<= 1);
        onDialog([&](QWidget* dialog) {
            dialog->findChild<QCheckBox*>()->setChecked(turn.isTicked);
            leave(dialog, turn.button);
        });
        const int answer = turn.button ? turn.button : Box::Cancel;
        EXPECT_EQ(turn.ask(flag), answer);
        EXPECT_FALSE(QGuiApplication::overrideCursor());
        // Despite its name, a set bit in showAgain means that the question is skipped. A mismatch
        // must end the test, since the repeated calls below have no handler that could close a
        // dialog.
        ASSERT_EQ(bool(m_general.showAgain & flag), turn.isRemembered);
        if (turn.isRemembered) {
            EXPECT_EQ(turn.ask(flag), answer);
            // One remembered bit is enough to skip the question, even if the flag also holds a bit
            // that was not stored.
            EXPECT_EQ(turn.ask(flag | 1), answer);
        }
    }
    // The bit alone, without any answer given before, makes show4 return Ok.
    m_general.showAgain = DlgAsk::DeleteOriginal;
    EXPECT_EQ(show4(DlgAsk::DeleteOriginal), Box::Ok);
}

TEST_F(Dialogs, OnlyOneKindOfQuestionShowsLinks)
{
    const QString text = "See <a href='there'>this</a>";
    const auto expectFormat = [](Qt::TextFormat format) {
        onDialog([format](QWidget* dialog) {
            // A QLabel starts with AutoText, so either expectation fails unless the dialog sets
            // the format itself.
            EXPECT_EQ(dialog->findChild<QLabel*>()->textFormat(), format);
            click(dialog, "cbAgain");
            press(dialog, Box::Cancel);
        });
    };
    expectFormat(Qt::RichText);
    DlgAsk::show(nullptr, text, 1u, DlgAsk::OkCancel);
    expectFormat(Qt::PlainText);
    // Starts as true to prove that Cancel writes false. The return value is true even so: the
    // answer comes back through this variable, not through the result.
    bool isAccepted = true;
    EXPECT_TRUE(DlgAsk::show(nullptr, text, isAccepted, DlgAsk::OkCancel));
    EXPECT_FALSE(isAccepted);
}

TEST_F(Dialogs, HotFoldersAreStoredOnlyWhenAccepted)
{
    QSettings& store = m_general.store();
    store.setValue("HotFolder/folders", QStringList{"/a", "/b", "/c"});
    // One byte per folder, in the same order. There are two bytes for three folders, so the entry
    // for /c is missing.
    store.setValue("HotFolder/recursive", QByteArray("\1\1"));
    const auto stored = [&] {
        return store.value("HotFolder/folders").toStringList().join(' ') + '|' +
               store.value("HotFolder/recursive").toByteArray().toHex(' ') + '|' +
               store.value("HotFolder/extensions").toStringList().join(',');
    };
    // Cancel goes first because the Ok round changes the stored list that both rounds start from.
    for (const Box::StandardButton button : {Box::Cancel, Box::Ok}) {
        onDialog([&](QWidget* dialog) {
            EXPECT_EQ(namelessControls(dialog).join(' '), "");
            // A group left open on the shared store would put later keys under the wrong prefix.
            EXPECT_EQ(store.group(), "");
            EXPECT_FALSE(dialog->findChild<QWidget*>("pbRemoveHot")->isEnabled());
            auto* const tree = dialog->findChild<QTreeWidget*>();
            // Space unticks /b, Up moves to /a, and /a is then removed. With /usr added, Ok stores
            // /b, /c and /usr with 00 00 01: unticked, no byte given, and ticked as a new entry.
            tree->setCurrentItem(tree->topLevelItem(1));
            QTest::keyClick(tree, Qt::Key_Space);
            QTest::keyClick(tree, Qt::Key_Up);
            click(dialog, "pbRemoveHot");
            // Must be registered before pbAddHot is clicked, as the click blocks while the file
            // chooser is open.
            onDialog([](QWidget* chooser) {
                chooser->findChild<QLineEdit*>("fileNameEdit")->setText("/usr");
                // QFileDialog makes accept() protected. Through QDialog it is public, and the
                // virtual call still reaches the override.
                static_cast<QDialog*>(chooser)->accept();
            });
            click(dialog, "pbAddHot");
            dialog->findChild<QLineEdit*>("leExtension")->setText("jpg,  png ");
            press(dialog, button);
        });
        EXPECT_EQ(editHotFolders(nullptr), button == Box::Ok);
        EXPECT_EQ(stored(), button == Box::Ok ? "/b /c /usr|00 00 01|jpg,png" : "/a /b /c|01 01|");
        // The geometry is kept after Cancel as well, unlike the folders.
        EXPECT_TRUE(store.contains("HotFolder/geometry"));
    }
}

QString formatNames(bool mostUsedFirst)
{
    QStringList names;
    for (const FormatEntry& entry : formatList(mostUsedFirst, false))
        names += tvkFormatGetName(entry.second);
    return names.join(' ');
}

TEST_F(Dialogs, FormatListFollowsTheSettings)
{
    // No formats have been offered yet, and then the list holds as many entries as there are
    // writable formats.
    EXPECT_TRUE(formatNames(true).startsWith("bmp jpeg png tiff "));
    EXPECT_EQ(size_t(formatList(true, false).size()), writableFormats().size());

    setOfferedFormats({"tiff", "gif", "png", "tga"});
    // Four formats stay in alphabetical order although the most used are asked for first. With the
    // longer list below, png and tiff move to the front, and pcd drops out.
    EXPECT_EQ(formatNames(true), "gif png tga tiff");
    setOfferedFormats({"tiff", "gif", "png", "tga", "pcx", "pcd"});
    EXPECT_EQ(formatNames(true), "png tiff gif pcx tga");
    EXPECT_EQ(formatNames(false), "gif pcx png tga tiff");
    // The setting overrules the argument: true now gives the same order as false.
    m_general.showMostUsedFormat = false;
    EXPECT_EQ(formatNames(true), "gif pcx png tga tiff");

    setOfferedFormats({"tga"});
    EXPECT_EQ(formatList(true, false).value(0).first, "TGA - Truevision Targa");
    EXPECT_TRUE(formatList(true, true).value(0).first.startsWith("TGA - Truevision Targa (*.tga *.targa "));
}

TEST_F(Dialogs, FormatSettingsAreStoredHoweverTheyAreClosed)
{
    const auto edit = [](Box::StandardButton button, const std::function<void(QWidget*)>& action) {
        onDialog([&](QWidget* dialog) {
            EXPECT_EQ(namelessControls(dialog).join(' '), "");
            action(dialog);
            leave(dialog, button);
        });
        EXPECT_TRUE(editFormatSettings(nullptr));
        return offeredFormats();
    };
    EXPECT_EQ(edit(Box::Close, [](QWidget*) {}).join(' '), "");
    setOfferedFormats({"tga", "gone", "gif"});
    // The unknown name is dropped and the rest comes back sorted.
    EXPECT_EQ(edit(Box::Close, [](QWidget*) {}).join(' '), "gif tga");
    EXPECT_EQ(edit(Box::Close, [](QWidget* dialog) { click(dialog, "pbSelect"); }).join(' '), "");

    TVKSettings& library = MySingleton<TVKSettings>::instance();
    // A known start value, so that one step up must give 3.
    library.save.PNGCompressionLevel = 2;
    const QStringList most = edit(Box::NoButton, [](QWidget* dialog) {
        // The check boxes toggle, so the checks below rely on showMostUsedFormat starting as true
        // and noReadError starting at its default.
        for (const char* const button : {"pbMost", "cbMostUsed", "cbIgnoreErrors"})
            click(dialog, button);
        dialog->findChild<QSpinBox*>("sbPngComp")->stepUp();
    });
    // The pattern also lets gif and bmp through, so their absence from the result shows that
    // pbMost leaves them out.
    EXPECT_EQ(most.filter(QRegularExpression("^(jpeg|png|tiff|gif|bmp)$")).join(' '), "jpeg png tiff");
    EXPECT_FALSE(m_general.showMostUsedFormat);
    EXPECT_NE(library.load.noReadError, TVKLoadSettings().noReadError);
    EXPECT_EQ(library.save.PNGCompressionLevel, 3);
}

void savePreset(TemplateWidget& editor, const QString& name, const QString& text,
                Box::StandardButton button = Box::Ok)
{
    // The second argument is the text that tbDefault restores; here it is empty.
    editor.setText(text, {});
    onDialog([&](QWidget* dialog) {
        QTest::keyClicks(dialog->findChild<QLineEdit*>(), name);
        press(dialog, button);
    });
    click(&editor, "tbPresetSave");
}

QString presetsOf(const TemplateModel& model)
{
    QStringList presets;
    for (const QString& name : model.names())
        presets += name + '=' + model.index(presets.size()).data(Qt::UserRole).toString();
    return presets.join(' ');
}

// The chosen preset and the text.
QString stateOf(const TemplateWidget& editor)
{
    const QString preset = editor.findChild<QComboBox*>()->currentText();
    // Deleting is possible exactly when a preset is chosen.
    EXPECT_EQ(editor.findChild<QWidget*>("tbPresetDel")->isEnabled(), !preset.isEmpty());
    return preset + ':' + editor.text();
}

TEST_F(Dialogs, TemplatePresetsAreSavedAndRemoved)
{
    TemplateWidget editor;
    EXPECT_EQ(namelessControls(&editor).join(' '), "");
    // A preset without a name is not saved, so it is missing from both lists below.
    savePreset(editor, "", "nameless");
    savePreset(editor, "Web", "1");
    savePreset(editor, "web", "2");
    savePreset(editor, "We", "3");
    savePreset(editor, "Web", "<b>4</b>");
    EXPECT_EQ(stateOf(editor), "Web:<b>4</b>");
    savePreset(editor, "Web", "5", Box::Cancel);
    // Names differ by case, and We is not mistaken for Web. Saving Web again replaces its text and
    // puts it behind web here, while a newly built model lists Web first.
    EXPECT_EQ(presetsOf(MySingleton<TemplateManager>::instance().model), "We=3 web=2 Web=<b>4</b>");
    EXPECT_EQ(presetsOf(TemplateModel()), "We=3 Web=<b>4</b> web=2");

    editor.findChild<QComboBox*>()->setCurrentText("web");
    EXPECT_EQ(stateOf(editor), "web:2");
    click(&editor, "tbPresetDel");
    // Deleting clears the choice but keeps the text in the editor.
    EXPECT_EQ(stateOf(editor), ":2");
    EXPECT_EQ(presetsOf(TemplateModel()), "We=3 Web=<b>4</b>");

    editor.findChild<QComboBox*>()->setCurrentText("We");
    // The typed letter lands in front of the 3, and the edited text no longer counts as the
    // preset.
    QTest::keyClicks(editor.findChild<QTextEdit*>(), "x");
    EXPECT_EQ(stateOf(editor), ":x3");
}

TEST_F(Dialogs, TemplateEditorsLeaveEachOthersTextAlone)
{
    TemplateWidget editor, other;
    other.setText("mine", "default");
    savePreset(editor, "a", "1");
    EXPECT_EQ(stateOf(other), ":mine");
    other.findChild<QComboBox*>()->setCurrentText("a");
    // The new preset must not disturb the choice in the other editor, although both offer the same
    // presets.
    savePreset(editor, "b", "2");
    EXPECT_EQ(stateOf(other), "a:1");
    editor.findChild<QComboBox*>()->setCurrentText("a");
    click(&editor, "tbPresetDel");
    // The preset is gone for both editors, yet the text taken from it stays.
    EXPECT_EQ(stateOf(other), ":1");
    click(&other, "tbDefault");
    EXPECT_EQ(stateOf(other), ":default");
}

TEST_F(Dialogs, TemplateEditorOffersTheFileIndexOnRequest)
{
    TemplateWidget editor;
    // The round without the index comes first, since the inserted text stays in the editor.
    for (const bool isUsed : {false, true}) {
        editor.setUseFileIndex(isUsed);
        // The click blocks while the menu is open, so the timer fires inside the menu's own event
        // loop. Closing the menu there lets the click return even if no entry matched.
        QTimer::singleShot(0, [] {
            QWidget* const menu = QApplication::activePopupWidget();
            for (QAction* const entry : menu->findChildren<QAction*>()) {
                if (entry->text() == "File index" || entry->data() == "#")
                    entry->trigger();
            }
            menu->close();
        });
        click(&editor, "tbInsert");
        EXPECT_EQ(editor.text().toLower(), isUsed ? "{file index}" : "");
    }
}

TEST_F(Dialogs, MenuButtonLooksLikeOneWithoutAMenu)
{
    QMenu menu;
    QToolButton plain;
    MyToolButtonMenu button;
    button.setMenu(&menu);
    button.setPopupMode(QToolButton::InstantPopup);
    // The cast gives both list elements the same type, which the loop needs to deduce its range.
    for (QToolButton* const each : {&plain, static_cast<QToolButton*>(&button)}) {
        each->setArrowType(Qt::DownArrow);
        each->setFixedSize(30, 30);
    }
    // An attached menu normally adds an indicator to a tool button, so equal pixels show that none
    // is drawn.
    EXPECT_TRUE(button.grab().toImage() == plain.grab().toImage());
}

TEST_F(Dialogs, KeepTheirButtonsOnALowScreen)
{
    QDialog dialog;
    auto* const high = new QLabel;
    // Twice the screen height cannot fit, whatever screen the test runs on.
    high->setMinimumHeight(2 * dialog.screen()->size().height());
    auto* const buttons = new Box(Box::Ok);
    auto* const layout = new QVBoxLayout(&dialog);
    layout->addWidget(high);
    layout->addWidget(buttons);
    scrollOnLowScreen(&dialog);
    dialog.show();
    EXPECT_LT(buttons->mapTo(&dialog, QPoint()).y(), dialog.screen()->size().height());
    // A position inside the dialog is not enough, as the buttons could still be clipped by a
    // parent.
    EXPECT_FALSE(buttons->visibleRegion().isEmpty());
}

TEST_F(Dialogs, ShrinkToALowScreen)
{
    QDialog dialog;
    dialog.resize(100, 2 * dialog.screen()->size().height());
    scrollOnLowScreen(&dialog);
    EXPECT_LT(dialog.height(), dialog.screen()->size().height());
}

TEST_F(Dialogs, CloseAtLogout)
{
    closeWindowsOnEndSignals();
    // The question is declared after its parent and so destroyed first; otherwise the window would
    // delete an object on the stack.
    QDialog window, question(&window);
    question.setModal(true);
    window.show();
    question.show();
    // By default SIGTERM ends the process, so the handler has to be installed before this. The
    // window may close later from the event loop, hence the wait, and the open modal question must
    // not prevent it.
    std::raise(SIGTERM);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !window.isVisible(); }));
}

}  // namespace
