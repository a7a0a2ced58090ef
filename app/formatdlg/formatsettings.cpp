/*
 * Runs the page where the user ticks the formats to be offered and edits the process-wide read and
 * write options. load() copies the stored settings into the widgets and save() copies them back,
 * so load() has to come first, or save() would store the form's initial state. The tree and the
 * stored list are matched by format name, and changes of the ticks go through tick().
 */
#include "app/formatdlg/formatsettings.h"

#include <QDialogButtonBox>

#include "app/core/formatlists.h"
#include "app/core/settings/generalsettings.h"
#include "app/core/settings/tvksettings.h"
#include "libtvk/api/formats.h"
#include "ui_formatsettings.h"

namespace {

// The name is kept as hidden data because the columns show only the description and the first
// extension.
QString formatOf(const QTreeWidgetItem* row)
{
    return row->data(0, Qt::UserRole).toString();
}

}  // namespace

bool editFormatSettings(QWidget* parent)
{
    QDialog dialog(parent);
    auto* const page = new DlgSettingsFormat;
    auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Close);
    QObject::connect(buttons, &QDialogButtonBox::clicked, &dialog, &QDialog::accept);
    auto* const layout = new QVBoxLayout(&dialog);
    // The layout already belongs to the dialog, so this makes the page its child. The page thus
    // lives until the function returns and can still be read after exec().
    layout->addWidget(page);
    layout->addWidget(buttons);
    dialog.setWindowTitle(page->title());
    dialog.setWindowFlag(Qt::WindowContextHelpButtonHint, false);

    page->load();
    dialog.exec();
    page->save();
    return true;
}

DlgSettingsFormat::DlgSettingsFormat(QWidget* parent)
    : DlgSettingsPanel(parent), ui(std::make_unique<Ui::DlgSettingsFormat>())
{
    ui->setupUi(this);
    ui->treeWidget->setAccessibleName(ui->label->text());
    ui->wReadSettings->build(-1);
    ui->wWriteSettings->build(-1);
    connect(ui->pbSelect, &QPushButton::clicked, this, &DlgSettingsFormat::onSelectAll);
    connect(ui->pbMost, &QPushButton::clicked, this, &DlgSettingsFormat::onSelectMost);
    connect(ui->pbClear, &QPushButton::clicked, this, &DlgSettingsFormat::onClearAll);
}

// Defined here, where the generated Ui class is complete; the header only declares it, and
// unique_ptr needs the full type to delete it.
DlgSettingsFormat::~DlgSettingsFormat() = default;

QString DlgSettingsFormat::title() const
{
    // Uses the translation context "DlgSettings", where tr() would look under this class's own
    // name.
    return QCoreApplication::translate("DlgSettings", "Formats");
}

QTabWidget* DlgSettingsFormat::tabWidget() const
{
    return ui->tabWidget;
}

void DlgSettingsFormat::load()
{
    // Allows load() to be called again without doubling the rows.
    ui->treeWidget->clear();
    for (const TVK_FORMATINFO& format : writableFormats()) {
        auto* const row = new QTreeWidgetItem(ui->treeWidget, {format.Description, format.Extensions[0]});
        row->setData(0, Qt::UserRole, format.Name);
    }
    const QStringList offered = offeredFormats();
    // An empty list stands for all formats, so in that case every row is ticked.
    tick(offered, offered.isEmpty());
    ui->treeWidget->resizeColumnToContents(0);

    const TVKSettings& library = MySingleton<TVKSettings>::instance();
    ui->wReadSettings->set(library.load);
    ui->wWriteSettings->set(library.save);

    const GeneralSettings& general = MySingleton<GeneralSettings>::instance();
    ui->cbMostUsed->setChecked(general.showMostUsedFormat);
    // Set although the box is hidden, because save() reads it back; otherwise the stored choice
    // would be overwritten by the form's default.
    ui->cbShowSettings->setChecked(general.showWriteSettings);
    ui->cbShowSettings->hide();  // a batch saves without asking
}

void DlgSettingsFormat::save()
{
    // The iterator visits only ticked rows. With 40 rows, 39 ticks store 39 names, while 40 ticks
    // store an empty list. No ticks give an empty list as well, which load() shows as all ticked.
    QStringList offered;
    for (QTreeWidgetItemIterator row(ui->treeWidget, QTreeWidgetItemIterator::Checked); *row; ++row)
        offered += formatOf(*row);
    // An empty list means all formats, including any added later.
    setOfferedFormats(offered.size() == ui->treeWidget->topLevelItemCount() ? QStringList() : offered);

    TVKSettings& library = MySingleton<TVKSettings>::instance();
    ui->wReadSettings->get(library.load);
    ui->wWriteSettings->get(library.save);

    GeneralSettings& general = MySingleton<GeneralSettings>::instance();
    general.showMostUsedFormat = ui->cbMostUsed->isChecked();
    general.showWriteSettings = ui->cbShowSettings->isChecked();
}

// Sets every row, so earlier ticks do not survive. With others true the names do not matter; with
// others false only the named rows are ticked.
void DlgSettingsFormat::tick(const QStringList& formats, bool others)
{
    for (QTreeWidgetItemIterator row(ui->treeWidget); *row; ++row)
        (*row)->setCheckState(0, others || formats.contains(formatOf(*row)) ? Qt::Checked : Qt::Unchecked);
}

void DlgSettingsFormat::onSelectAll()
{
    tick({}, true);
}

void DlgSettingsFormat::onClearAll()
{
    tick({}, false);
}

void DlgSettingsFormat::onSelectMost()
{
    // A name that has no row in the tree is simply ignored, because tick() goes through the rows
    // and not through this list.
    tick({"jpeg", "tiff", "png", "jxr", "jpegxl", "jp2", "heic", "webp"}, false);
}
