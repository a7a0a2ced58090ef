/*
 * Assembles the main window from its form and helper objects, and connects them. The constructor
 * builds the pages and helpers, and create() then fills them with the last script and the stored
 * files. Actions picked from the menu go to the action panel, whose signals update the captions
 * and the preview. Questions about closing are passed to m_closing, and rejected() tells the
 * surrounding dialog to close. The helpers refer to each other, so the order in the constructor
 * and the destructor matters.
 */
#include "app/main/window/dlgconvert.h"

#include <QMenu>

#include "app/core/settings/settingshelper.h"
#include "app/filelist/model/itemmodel.h"
#include "app/main/hotfolders/hotfolders.h"
#include "app/main/hotfolders/setupwatch.h"
#include "app/main/window/closing.h"
#include "app/main/window/leftquestions.h"
#include "app/main/window/outputform.h"
#include "app/main/window/statusform.h"
#include "app/main/window/unseenerrors.h"
#include "app/output/transfer/transferdialog.h"
#include "app/panels/widgets/combolabel.h"
#include "ui_dlgconvert.h"

// Lets a menu entry carry its action in a QVariant, from actionCategoryMenu() to onMenuAction().
Q_DECLARE_METATYPE(const ProcessBase*)

namespace {

// Indexed by the category of an action, so the order must match the values in ProcessBase. The
// macro only marks the texts; they are translated when the menu is built.
const char* const categoryNames[] = {
    QT_TRANSLATE_NOOP("Convert", "Image"),
    QT_TRANSLATE_NOOP("Convert", "Map"),
    QT_TRANSLATE_NOOP("Convert", "Filter"),
    QT_TRANSLATE_NOOP("Convert", "Misc"),
};

void actionCategoryMenu(QMenu& menu, const ActionRegistry& actions, int category)
{
    QMenu* submenu = nullptr;
    for (const auto& action : actions) {
        if (action->category() != category)
            continue;
        // Created at the first match, so a category without actions gets no empty submenu.
        if (!submenu)
            submenu = menu.addMenu(QCoreApplication::translate("Convert", categoryNames[category]));
        const QIcon icon = action->iconName() ? QIcon(QString("ICONS:") + action->iconName()) : QIcon();
        submenu->addAction(icon, QCoreApplication::translate("Convert", action->name()))
            ->setData(QVariant::fromValue<const ProcessBase*>(action.get()));
    }
}

}  // namespace

DlgConvert::DlgConvert(QWidget* parent)
    : QWidget(parent),
      ui(new Ui::DlgConvertClass),
      m_actions(createActions()),
      m_hotFolders(new HotFolders(this))
{
    ui->setupUi(this);
    setupInput();
    setupActions();
    m_output = new OutputForm(*ui, this);
    m_status = new StatusForm(*ui, this);
    // Takes references to the form and to m_status, so both must exist by now.
    m_errors = std::make_unique<UnseenErrors>(*ui, *m_status);
    setupRun();
    setupScripts();
    setupSettings();
    setupAbout();
    setupPreview();
    loadDefaults();
    // Otherwise the first field of the chosen page may get the focus, and turn with the mouse wheel.
    ui->tabWidget->tabBar()->setFocusPolicy(Qt::WheelFocus);
    // Connected last, so page changes during the setup do not reach the slot.
    connect(ui->tabWidget, &QTabWidget::currentChanged, this, &DlgConvert::onTabIndexChanged);
    connect(ui->pbClose, &QPushButton::clicked, this, [this] {
        if (mayClose())
            emit rejected();
    });
}

// The list and the panels emit signals while being destroyed and use the members, so they are deleted first.
DlgConvert::~DlgConvert()
{
    // Closing keeps references to the setup watch, the queue and the errors, so it goes before
    // them. The errors in turn go before m_status, which they were given.
    m_closing.reset();
    m_setup.reset();
    m_queue.reset();
    m_errors.reset();
    delete m_status;
    delete ui->wPreview;
    inputModel()->disconnect(this);
    ui->tabWidget->disconnect(this);
    delete ui->tabWidget;
}

void DlgConvert::create(const QString& scriptPath)
{
    QApplication::setWindowIcon(QIcon("ICONS:pexolt-small_rvx.svg"));
    // A script passed by the caller is loaded after the last one, so it has the final say.
    loadLastScript();
    if (!scriptPath.isEmpty())
        loadScript(scriptPath);
    QStringList files;
    if (ui->cbRestoreInput->isChecked())
        files = SettingsHelper("Convert").value("inputFiles").toStringList();
    // An empty entry would make the list look filled, and the window would open on the page of
    // actions.
    files.removeAll({});
    inputModel()->setFileList(files, {});
    ui->tabWidget->setCurrentIndex(files.isEmpty() ? InputPage : ActionsPage);
    emit titleChangeRequest("Ravinex");
    checkForUpdates();
    m_setup->accept();
    // Queued, so that it runs from the event loop and not inside create(), after which
    // ConvertDialog still has to show the window.
    QMetaObject::invokeMethod(this, &DlgConvert::onHotFoldersRequested, Qt::QueuedConnection);
}

void DlgConvert::setupActions()
{
    connect(ui->tbAdd, &QToolButton::clicked, this, &DlgConvert::onAdd);
    connect(ui->tbClear, &QToolButton::clicked, ui->apActionList, &ConvertActionPanel::clearAll);
    connect(ui->apActionList, &ConvertActionPanel::settingsChanged, this, &DlgConvert::onItemCountChanged);
    connect(ui->apActionList, &ConvertActionPanel::itemCountChanged, this, &DlgConvert::onItemCountChanged);
    // No signal has come yet, so the captions and the clear button get their first state here.
    onItemCountChanged();
}

// Must run after the settings page is set up, so that its slots are called first.
void DlgConvert::setupPreview()
{
    Preview* const preview = ui->wPreview;
    // The preview gets a function instead of a finished job, so that each call reads the settings
    // as they are then.
    preview->follow(inputModel(), [this] { return currentSettings().job({}, RunSettings::Attended); });
    connect(ui->apActionList, &ConvertActionPanel::settingsChanged, preview, &Preview::onSettingsChanged);
    // Whether a profile is written decides how converted colours look.
    connect(ui->cbKeepIcc, &QCheckBox::toggled, preview, &Preview::onSettingsChanged);
    connect(ui->cbFormat, &MyFormatComboBox::formatChanged, preview, &Preview::onSettingsChanged);
    connect(ui->cpBackColor, &MyColorButton::colorChanged, preview, &Preview::onPreviewColorChanged);
    connect(ui->cbExifRotate, &QCheckBox::toggled, preview, &Preview::reload);
    connect(ui->pbLoadSettings, &QPushButton::clicked, preview, &Preview::reload);
    connect(this, &DlgConvert::filesChanged, preview, &Preview::onFilesChanged);
}

bool DlgConvert::requestClose() const
{
    // False means that a run is being stopped. The window then closes through rejected() when the
    // run has ended.
    return m_closing->request();
}

bool DlgConvert::mayClose() const
{
    // False means that a box has been opened, and its answer may still close the window through
    // rejected(). Both the close button and the frame of the window ask here.
    return m_closing->mayClose();
}

bool DlgConvert::endPreview()
{
    // After false, main() leaves the process without destroying the window.
    return ui->wPreview->end();
}

void DlgConvert::onAdd()
{
    QMenu menu(this);
    for (int category = ProcessBase::Image; category <= ProcessBase::Misc; ++category)
        actionCategoryMenu(menu, m_actions, category);
    // The top menu also reports entries of its submenus, so one connection is enough.
    connect(&menu, &QMenu::triggered, this, &DlgConvert::onMenuAction);
    menu.exec(ui->tbAdd->mapToGlobal(ui->tbAdd->rect().topRight()));
}

void DlgConvert::onMenuAction(QAction* entry)
{
    // The pointer belongs to m_actions. An entry without one gives null and is ignored.
    if (const auto* const action = entry->data().value<const ProcessBase*>())
        ui->apActionList->addAction(action);
}

void DlgConvert::onItemCountChanged()
{
    const int count = ui->apActionList->count();
    // With three actions of which two are checked, this reads "Actions [2/3]".
    const QString caption =
        tr("Actions") + QString(" [%1/%2]").arg(ui->apActionList->checkedCount()).arg(count);
    ui->gbSettings->setTitle(caption);
    ui->tabWidget->setTabText(ActionsPage, caption);
    ui->tbClear->setEnabled(count > 0);
}

void DlgConvert::onTabIndexChanged()
{
    // Reads the flag and clears it at once, so only the first change of page after it was set
    // restores the title.
    if (std::exchange(m_isTitleFinished, false))
        emit titleChangeRequest("Ravinex");
}

void DlgConvert::warn(const QString& title, const QString& text)
{
    showPlainMessage(this, QMessageBox::Warning, title, text);
}
