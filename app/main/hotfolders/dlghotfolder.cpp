/*
 * Lets the user edit the stored hot folders in a tree with one row per folder. The rows and the
 * extension field are the only working copy: the constructor fills them from the settings, the
 * buttons change the rows, and settings() reads everything back. editHotFolders() runs the dialog
 * and writes to the store only after OK, though the window geometry is kept either way.
 */
#include "app/main/hotfolders/dlghotfolder.h"

#include <QFileDialog>

#include "app/core/settings/settingshelper.h"
#include "ui_dlghotfolder.h"

namespace {

enum Column { RecursiveColumn, PathColumn };

}  // namespace

bool editHotFolders(QWidget* parent)
{
    // No group stays open while the dialog runs: the window goes on using the store.
    DlgHotFolder dialog(HotFolderSettings::load(), parent);
    SettingsHelper(hotFolderGroup).restoreGeometry(&dialog, "geometry");
    const bool isAccepted = dialog.exec() == QDialog::Accepted;
    SettingsHelper(hotFolderGroup).saveGeometry(&dialog, "geometry");
    // The widgets keep their contents after exec() has returned, so they can still be read here.
    if (isAccepted)
        dialog.settings().save();
    return isAccepted;
}

DlgHotFolder::DlgHotFolder(const HotFolderSettings& settings, QWidget* parent)
    : QDialog(parent), m_ui(new Ui::DlgHotFolder)
{
    m_ui->setupUi(this);
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    m_ui->pbAddHot->setIcon(QIcon("ICONS:ToolAddFolder.svg"));
    m_ui->pbRemoveHot->setIcon(QIcon("ICONS:ToolRemoveItem.svg"));
    for (const HotFolder& folder : settings.folders)
        addRow(folder);
    m_ui->twHot->resizeColumnToContents(RecursiveColumn);
    m_ui->leExtension->setText(settings.extensions.join(' '));
    // With a font height of 16 this is at least 448 x 320. editHotFolders() restores the stored
    // geometry afterwards, so a size that the user chose wins.
    resize(size().expandedTo(QSize(28, 20) * fontMetrics().height()));  // room for paths in any font

    connect(m_ui->pbAddHot, &QPushButton::clicked, this, &DlgHotFolder::onAddFolder);
    connect(m_ui->pbRemoveHot, &QPushButton::clicked, this, &DlgHotFolder::onRemove);
    connect(m_ui->twHot, &QTreeWidget::itemSelectionChanged, this, &DlgHotFolder::onSelectionChanged);
    connect(m_ui->buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(m_ui->buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

// Defined here because the header only declares Ui::DlgHotFolder, and unique_ptr needs the
// complete type to delete it.
DlgHotFolder::~DlgHotFolder() = default;

HotFolderSettings DlgHotFolder::settings() const
{
    HotFolderSettings settings;
    for (int i = 0; i < m_ui->twHot->topLevelItemCount(); ++i) {
        const QTreeWidgetItem* const row = m_ui->twHot->topLevelItem(i);
        settings.folders += HotFolder{row->text(PathColumn), row->checkState(RecursiveColumn) == Qt::Checked};
    }
    settings.extensions = HotFolderSettings::extensionsIn(m_ui->leExtension->text());
    return settings;
}

void DlgHotFolder::addRow(const HotFolder& folder)
{
    auto* const row = new QTreeWidgetItem(m_ui->twHot, {QString(), folder.path});
    row->setCheckState(RecursiveColumn, folder.isRecursive ? Qt::Checked : Qt::Unchecked);
    // This column shows only a check box, so a screen reader would have nothing to tell the rows
    // apart.
    row->setData(RecursiveColumn, Qt::AccessibleTextRole, folder.path);
    // Escaping comes first, or the tag itself would be escaped. The tag keeps a long path on one
    // line.
    row->setToolTip(PathColumn, folder.path.toHtmlEscaped().prepend("<nobr>"));
}

void DlgHotFolder::onAddFolder()
{
    const QString path = QFileDialog::getExistingDirectory(this, tr("Choose a directory"));
    if (!path.isEmpty())
        addRow({path, true});
}

void DlgHotFolder::onRemove()
{
    // selectedItems() returns a separate list, which stays intact while each deleted item takes
    // itself out of the tree.
    qDeleteAll(m_ui->twHot->selectedItems());
}

void DlgHotFolder::onSelectionChanged()
{
    m_ui->pbRemoveHot->setEnabled(!m_ui->twHot->selectedItems().isEmpty());
}
