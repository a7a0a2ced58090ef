/*
 * Builds the save options either as the panel of one format or as tabs for all of them, and shows
 * them in a dialog. A table gives each format its panel factory and the kinds of metadata that can
 * be kept. With tabs, every switch of page looks up those kinds and shows just the matching boxes;
 * with one format the boxes stay hidden. The dialog builds its widget once, then edits a record
 * through it.
 */
#include "app/formatdlg/write/writesettings.h"

#include <QCoreApplication>
#include <QTabWidget>

#include "app/core/settings/settingshelper.h"
#include "app/formatdlg/write/writepanels.h"
#include "libtvk/api/formats.h"
#include "ui_writesettingswidget.h"

namespace {

// Single bits, so that a row can combine them: WebP has exif | xmp | icc, which is 1 + 4 + 8 = 13.
enum Metadata { exif = 1, iptc = 2, xmp = 4, icc = 8 };

const struct FormatPanel {
    const char *format, *tab;
    DlgWriteSettingsPanel* (*create)();
    int metadata;             // the kinds that the user can choose to keep
    bool isOptional = false;  // the tab is shown only if the library supports the format
} panels[] = {
    {"jpeg", "JPEG", createJpegPanel, exif | iptc | xmp | icc},
    {"png", "PNG", createPngPanel, iptc | xmp | icc},
    {"tiff", "TIFF", createTiffPanel, exif | iptc | xmp | icc},
    {"bmp", "BMP", createBmpPanel, 0},
    {"gif", "GIF", createGifPanel, 0},
    {"webp", "WebP", createWebpPanel, exif | xmp | icc, true},
    {"jxr", "JPEG-XR", createJpegXrPanel, 0},
    {"jp2", "JPEG-2000", createJp2kPanel, 0, true},
    {"heic", "HEIC", createHeicPanel, 0, true},
    {"jpegxl", "JPEG-XL", createJpegXlPanel, exif | xmp | icc, true},
    {"avif", "AVIF", createAvifPanel, 0, true},
    {"pcx", "PCX", createPcxPanel, 0},
    {"pdf", "PDF", createPdfPanel, 0},
    {"tga", "TGA", createTgaPanel, 0},
};

// Guetzli writes JPEG files and so shares that panel without a tab of its own. For a format
// without options the result is null, which build() has to check.
DlgWriteSettingsPanel* createPanel(const QByteArray& format)
{
    for (const FormatPanel& panel : panels) {
        if (format == panel.format)
            return panel.create();
    }
    return format == "guetzli" ? createJpegPanel() : nullptr;
}

}  // namespace

WriteSettingsWidget::WriteSettingsWidget(QWidget* parent)
    : OptionPanel(parent), ui(std::make_unique<Ui::WriteSettingsWidget>())
{
    ui->setupUi(this);
    bind(&TVKSaveSettings::keepEXIF, ui->cbEXIF);
    bind(&TVKSaveSettings::keepIPTC, ui->cbIPTC);
    bind(&TVKSaveSettings::keepXMP, ui->cbXMP);
    bind(&TVKSaveSettings::keepICC, ui->cbICC);
    // Hidden until buildTabs() knows which page is in front.
    showKeepBoxes(0);
}

WriteSettingsWidget::~WriteSettingsWidget() = default;

void WriteSettingsWidget::build(int format)
{
    auto* const layout = new QHBoxLayout(ui->widget);
    layout->setContentsMargins({});
    if (format == -1) {
        buildTabs();
        return;
    }
    DlgWriteSettingsPanel* const panel = createPanel(tvkFormatGetName(format));
    // The area then stays empty, but the widget and its dialog still work.
    if (!panel)
        return;
    panel->layout()->setContentsMargins({});
    layout->addWidget(panel);
    bind(panel);
}

void WriteSettingsWidget::buildTabs()
{
    auto* const tabs = new QTabWidget;
    tabs->setUsesScrollButtons(false);
    // Runs parallel to the tabs, not to the table, because skipped formats get no page. Without
    // WebP, for example, tab 5 is JPEG-XR, while row 5 of the table is still WebP.
    std::vector<int> metadata;
    for (const FormatPanel& panel : panels) {
        if (panel.isOptional && !tvkFormatIsSupported(panel.format))
            continue;
        DlgWriteSettingsPanel* const page = panel.create();
        tabs->addTab(page, panel.tab);
        bind(page);
        metadata.push_back(panel.metadata);
    }
    ui->widget->layout()->addWidget(tabs);
    putLastInTabOrder({ui->cbEXIF, ui->cbIPTC, ui->cbXMP, ui->cbICC});

    QSizePolicy policy = ui->cbICC->sizePolicy();
    policy.setRetainSizeWhenHidden(true);  // so that the tabs keep their height
    ui->cbICC->setSizePolicy(policy);
    // Captures a copy of the list, which would otherwise be gone when the signal comes. The index
    // is -1 when there is no tab.
    const auto onTabChanged = [=](int index) { showKeepBoxes(index < 0 ? 0 : metadata[size_t(index)]); };
    connect(tabs, &QTabWidget::currentChanged, this, onTabChanged);
    // The first page was selected before the connection existed, so its boxes have to be set here.
    onTabChanged(tabs->currentIndex());
}

// For 13 this shows all but IPTC. Hiding a box does not uncheck it or undo its binding.
void WriteSettingsWidget::showKeepBoxes(int kinds)
{
    ui->cbEXIF->setVisible(kinds & exif);
    ui->cbIPTC->setVisible(kinds & iptc);
    ui->cbXMP->setVisible(kinds & xmp);
    ui->cbICC->setVisible(kinds & icc);
}

DlgWriteSettings::DlgWriteSettings(int format, QWidget* parent)
    : DlgWriteSettings(format, new WriteSettingsWidget, parent)
{
}

// Receives the widget ready made, so that the base class and m_panel share one pointer. The panels
// must be in place before fit() runs.
DlgWriteSettings::DlgWriteSettings(int format, WriteSettingsWidget* panel, QWidget* parent)
    : OptionDialog(panel, QCoreApplication::translate("DlgWriteSettingsClass", "Write settings"), parent),
      m_panel(panel),
      m_hasAllFormats(format == -1)
{
    panel->build(format);
    fit();
}

// The geometry is kept only for the dialog with all formats, as a single panel has a size of its
// own. It is saved after a cancel too.
bool DlgWriteSettings::showDialog(TVKSaveSettings& record)
{
    const char group[] = "formats", key[] = "geometry";
    if (m_hasAllFormats)
        SettingsHelper(group).restoreGeometry(this, key);
    const bool isAccepted = edit(*m_panel, record);
    if (m_hasAllFormats)
        SettingsHelper(group).saveGeometry(this, key);
    return isAccepted;
}

bool DlgWriteSettings::show(int format, TVKSaveSettings& record, QWidget* parent)
{
    // The temporary dialog lives until showDialog has returned its result.
    return DlgWriteSettings(format, parent).showDialog(record);
}
