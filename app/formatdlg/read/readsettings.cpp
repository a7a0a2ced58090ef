/*
 * Builds the load options either as the one panel that suits a format or as tabs, one for each
 * table row except optional formats that the library lacks. Both ways take their panels from the
 * same table of factories. The panels are bound into the surrounding widget, so one edit of the
 * dialog covers their fields together with the common error option.
 */
#include "app/formatdlg/read/readsettings.h"

#include <QCoreApplication>
#include <QTabWidget>

#include "libtvk/api/formats.h"
#include "ui_readsettingswidget.h"

namespace {

// An empty format marks a panel that no format name selects; it is reached as a tab or, for camera
// RAW, as the fallback.
const struct KindPanel {
    const char* format;
    const char* tab;
    DlgReadSettingsPanel* (*create)();
    bool isOptional = false;  // the tab is shown only if the library supports the format
} panels[] = {
    {"", QT_TRANSLATE_NOOP("ReadSettingsWidget", "Camera RAW"), createReadCameraRawPanel},
    {"pdf", "PS/PDF", createReadPdfPanel, true},
    {"exr", "OpenEXR", createReadOpenExrPanel},
    {"rad", "HDRI", createReadHdriPanel},
    {"psd", "PSD", createReadPsdPanel},
    {"", "RAW", createReadRawPanel},
    {"pcd", "PCD", createReadPcdPanel, true},
    {"fits", "FITS", createReadFitsPanel, true},
};

// PostScript shares the PDF panel, so "ps" is looked up as "pdf". A name that is empty or not in
// the table gets the camera RAW panel.
DlgReadSettingsPanel* createPanel(const QByteArray& format)
{
    for (const KindPanel& panel : panels) {
        if (!format.isEmpty() && panel.format == (format == "ps" ? "pdf" : format))
            return panel.create();
    }
    return createReadCameraRawPanel();
}

}  // namespace

ReadSettingsWidget::ReadSettingsWidget(QWidget* parent)
    : DlgReadSettingsPanel(parent), ui(std::make_unique<Ui::ReadSettingsWidget>())
{
    ui->setupUi(this);
    bind(&TVKLoadSettings::noReadError, ui->cbIgnoreErrors);
}

ReadSettingsWidget::~ReadSettingsWidget() = default;

void ReadSettingsWidget::build(int format)
{
    // A widget takes just one layout, so a second build could not install this one.
    auto* const layout = new QHBoxLayout(ui->widget);
    layout->setContentsMargins({});
    if (format != -1) {
        DlgReadSettingsPanel* const panel = createPanel(tvkFormatGetName(format));
        panel->layout()->setContentsMargins({});
        layout->addWidget(panel);
        bind(panel);
        return;
    }
    auto* const tabs = new QTabWidget;
    tabs->setUsesScrollButtons(false);
    layout->addWidget(tabs);
    for (const KindPanel& panel : panels) {
        if (panel.isOptional && !tvkFormatIsSupported(panel.format))
            continue;
        DlgReadSettingsPanel* const page = panel.create();
        tabs->addTab(page, QCoreApplication::translate("ReadSettingsWidget", panel.tab));
        bind(page);
    }
    // The pages were created after the check box, so by default the focus would reach it before
    // them.
    putLastInTabOrder({ui->cbIgnoreErrors});
}

DlgReadSettings::DlgReadSettings(int format, QWidget* parent)
    : DlgReadSettings(format, new ReadSettingsWidget, parent)
{
}

// Takes the new widget as an argument so that the base class and m_panel get the same pointer.
// Only after build() is there a panel for fit() to measure.
DlgReadSettings::DlgReadSettings(int format, ReadSettingsWidget* panel, QWidget* parent)
    : OptionDialog(panel, QCoreApplication::translate("DlgReadSettings", "Load format settings"), parent),
      m_panel(panel)
{
    panel->build(format);
    fit();
}
