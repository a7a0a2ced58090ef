// The fixture of the window tests: the main window with fresh settings, and a simulated user.
#pragma once

#include <QDropEvent>
#include <QFileDialog>
#include <QMenu>
#include <QMessageBox>
#include <QMimeData>
#include <QProgressDialog>
#include <QSignalSpy>
#include <QTest>
#include <deque>
#include <functional>

#include "app/core/settings/generalsettings.h"
#include "app/core/settings/settingshelper.h"
#include "app/filelist/model/itemmodel.h"
#include "app/filelist/views/filelistviewex.h"
#include "app/main/hotfolders/hotfolders.h"
#include "app/main/hotfolders/hotfoldersettings.h"
#include "app/main/hotfolders/setupwatch.h"
#include "app/main/window/convertdialog.h"
#include "app/main/window/dlgconvert.h"
#include "app/run/runqueue.h"
#include "tests/app/support/picturefolder.h"
#include "ui_dlgconvert.h"

// The event loop keeps running while this polls, so timers, queued signals and the dialog watcher
// still work. It gives up after a minute and returns false, so callers have to check the result.
inline bool comesTrue(const std::function<bool()>& condition)
{
    return QTest::qWaitFor(condition, 60000);
}

// A dialog or menu that runs its own event loop blocks the test code that opened it. The timer
// m_watch still ticks in that loop and passes the open widget to the next handler in m_answers. So
// a test has to queue its answers, in the order of the questions, before the step that asks them.
class Window : public testing::Test {
protected:
    // Gets the open dialog or menu and has to close it; one left open meets the next handler at a
    // later tick, or counts as unexpected.
    typedef std::function<void(QWidget*)> Answer;

    void SetUp() override
    {
        MySingleton<GeneralSettings>::instance().store().clear();
        SetupWatch::waits = {0, 0, 0};
        // Connected and started before restart(), so that questions asked while the window opens
        // are met too.
        QObject::connect(&m_watch, &QTimer::timeout, [this] { answerDialog(); });
        m_watch.start(5);
        restart();
    }
    void TearDown() override { EXPECT_TRUE(m_answers.empty()) << "a question was not asked"; }

    // Saves the settings of the old window, if there is one, and opens a new one. The pointers
    // window and ui are set anew; copies taken before the call dangle afterwards.
    void restart()
    {
        if (m_dialog)
            m_dialog->saveSettings();
        // Destroyed first: the assignment alone would build the new dialog while the old one still
        // exists.
        m_dialog.reset();
        m_dialog = std::make_unique<ConvertDialog>();
        m_dialog->showDialog();
        window = m_dialog->mainWindow();
        ui = &window->form();
        // A failed ASSERT leaves only this function; the calling test goes on.
        ASSERT_TRUE(QTest::qWaitForWindowActive(m_dialog.get()));
    }

    // Returns when the folder is watched.
    void restartWithHotFolder(const QString& path)
    {
        HotFolderSettings{{{path, false}}, {}}.save();
        restart();
        QSignalSpy watching(window->findChild<HotFolders*>(), &HotFolders::watching);
        ASSERT_TRUE(watching.wait(60000));
    }

    // Queues a handler for the next dialog or menu that opens. One without a handler fails the test.
    void answer(const Answer& answer) { m_answers.push_back(answer); }

    void answerWith(const QString& caption)
    {
        answer([caption](QWidget* dialog) {
            // Captions may hold the mark of a shortcut key, so "&Yes" is found as "Yes". The first
            // match is clicked. Without a match the dialog is closed, which lets the blocked test
            // go on and fail.
            for (QPushButton* const button : dialog->findChildren<QPushButton*>()) {
                if (button->text().remove('&') == caption)
                    return click(button);
            }
            ADD_FAILURE() << "no button " << caption.toStdString();
            dialog->close();
        });
    }

    void answerWithFile(const QString& path)
    {
        // Relies on Qt's own file dialog, whose input line has this object name. Return accepts
        // the path as if a user had typed it.
        answer([path](QWidget* dialog) {
            auto* const name = dialog->findChild<QLineEdit*>("fileNameEdit");
            name->setText(path);
            QTest::keyClick(name, Qt::Key_Return);
        });
    }

    static void click(QAbstractButton* button)
    {
        ASSERT_TRUE(button->isVisible() && button->isEnabled()) << button->objectName().toStdString();
        // Near the left edge, because a check box reacts only on its mark and text, and the middle
        // of a wide one may be empty.
        QTest::mouseClick(button, Qt::LeftButton, {}, {8, button->height() / 2});
    }

    void open(DlgConvert::Page page)
    {
        QTabBar* const tabs = ui->tabWidget->tabBar();
        // The value of the page doubles as the index of its tab.
        QTest::mouseClick(tabs, Qt::LeftButton, {}, tabs->tabRect(page).center());
        ASSERT_EQ(ui->tabWidget->currentIndex(), page);
    }

    // Creates the pictures and drops them on the window, like a file manager that requests a move.
    void drop(const QString& pictures)
    {
        QList<QUrl> urls;
        // The names are separated by spaces. What follows "=" is meant for add() only: "a.png=x"
        // is added whole, but its URL ends in "a.png".
        for (const QString& picture : pictures.split(' ')) {
            folder.add(picture);
            urls += QUrl::fromLocalFile(folder.path(picture.section('=', 0, 0)));
        }
        QMimeData data;
        data.setUrls(urls);
        QDragEnterEvent enter({1, 1}, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton,
                              Qt::ShiftModifier);
        QDropEvent drop({1, 1}, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, Qt::ShiftModifier);
        QApplication::sendEvent(window, &enter);
        QApplication::sendEvent(window, &drop);
        // The drag offers a move, but the window has to answer with a copy; a file manager told
        // "move" might delete the originals.
        EXPECT_EQ(drop.dropAction(), Qt::CopyAction);
        // Pictures are still being added after the drop has returned, so the list is complete only
        // from here on.
        ASSERT_TRUE(comesTrue([this] { return !list()->isAdding(); }));
    }

    void addAction(const QString& name)
    {
        open(DlgConvert::ActionsPage);
        // Queued before the click on tbAdd, which opens the menu. Down picks an entry and Right
        // opens its submenu; only that submenu is searched. A name that isn't there leaves the
        // menu open.
        answer([name](QWidget* menu) {
            QTest::keyClick(menu, Qt::Key_Down);
            QTest::keyClick(menu, Qt::Key_Right);
            QMenu* const submenu = static_cast<QMenu*>(menu)->activeAction()->menu();
            for (QAction* const entry : submenu->actions()) {
                if (entry->text() == name)
                    QTest::mouseClick(submenu, Qt::LeftButton, {}, submenu->actionGeometry(entry).center());
            }
        });
        click(ui->tbAdd);
    }

    static void type(QWidget* field, const QString& text)
    {
        field->setFocus();
        // The focus may have gone to an inner widget, such as the line edit of a spin box, so the
        // keys go to whatever has it. Ctrl+A makes the typed text replace the old one.
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_A, Qt::ControlModifier);
        QTest::keyClicks(QApplication::focusWidget(), text);
    }

    void finish()
    {
        // Returns at once if nothing is running, so the run must have begun before.
        ASSERT_TRUE(comesTrue([this] { return !window->isRunning(); }));
    }

    void convert()
    {
        click(ui->pbConvert);
        finish();
    }

    // As when they have appeared in a hot folder.
    void convertNew(const QStringList& files)
    {
        auto* const queue = window->findChild<RunQueue*>();
        // Hands out the files once: exchange() leaves an empty list for later questions, otherwise
        // the same files would come up again each time.
        queue->setHotFolders([left = files]() mutable { return std::exchange(left, {}); });
        queue->next();
    }

    ItemModel* list() const { return ui->wFilelist->view()->itemModel(); }
    std::string listed() const
    {
        // "/tmp/t/a.png /tmp/t/b.png" becomes "a.png b.png", so expectations don't depend on the
        // temporary folder.
        return list()->shownFiles().join(' ').remove(folder.path() + '/').toStdString();
    }
    // The page gets its text when it is looked at.
    bool logs(const QString& text) const
    {
        QApplication::processEvents();
        return ui->teLog->toPlainText().remove(folder.path() + '/').contains(text);
    }

    PictureFolder folder;
    std::function<void(QProgressDialog*)> whileWaiting = [](QProgressDialog*) {};  // may appear in any test
    // Both pointers are borrowed from m_dialog and valid until the next restart().
    DlgConvert* window = nullptr;
    const Ui::DlgConvertClass* ui = nullptr;

private:
    void answerDialog()
    {
        QWidget* const modal = QApplication::activeModalWidget();
        // A modal dialog goes before a popup.
        QWidget* const dialog = modal ? modal : QApplication::activePopupWidget();
        if (!dialog)
            return;
        // Progress dialogs use up no answer, since whether they appear depends on timing.
        if (auto* const wait = qobject_cast<QProgressDialog*>(dialog))
            return whileWaiting(wait);
        if (m_answers.empty()) {
            const auto* const box = qobject_cast<QMessageBox*>(dialog);
            ADD_FAILURE() << "unexpected: " << (box ? box->text() : dialog->windowTitle()).toStdString();
            dialog->close();
            return;
        }
        // Copied, because pop_front() destroys the element while the handler still has to run.
        const Answer next = m_answers.front();
        m_answers.pop_front();
        next(dialog);
    }

    std::unique_ptr<ConvertDialog> m_dialog;
    std::deque<Answer> m_answers;
    // Declared last and so destroyed first: no tick can reach a queue or dialog that is already
    // gone.
    QTimer m_watch;
};
