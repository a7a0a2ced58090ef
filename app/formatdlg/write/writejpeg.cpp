/*
 * Binds the JPEG save options to their widgets. One check box also feeds the program's load
 * settings, so storing this panel changes more than the record it is given.
 */
#include "app/core/settings/tvksettings.h"
#include "app/formatdlg/write/writepanels.h"
#include "ui_writejpeg.h"

namespace {

class DlgWriteJPEG : public DlgWriteSettingsPanel {
public:
    DlgWriteJPEG()
    {
        // The form is a member because the lambda below still reads cbEstimated after the
        // constructor has returned.
        ui.setupUi(this);
        pair(ui.hsJpegQuality, ui.sbJpegQuality);
        bind(&TVKSaveSettings::JPEGQuality, ui.sbJpegQuality);
        bind(&TVKSaveSettings::JPEGProgressive, ui.cbJpegProgressive);
        bind(&TVKSaveSettings::JPEGOptimizeHuffmanTable, ui.cbJpegOptimize);
        bind(&TVKSaveSettings::JPEGDCTMethod, ui.cbJpegMethod);
        bind(&TVKSaveSettings::JPEGSmoothFactor, ui.sbJpegFactor);
        bind(&TVKSaveSettings::JPEGSubSampling, ui.cbJpegSampling);
        bind(&TVKSaveSettings::JPEGRebuildThumb, ui.cbRebuild);
        bind(&TVKSaveSettings::useOriginalJPEGQuality, ui.cbEstimated);
        // The quality of a source is known only when its reader has been told to estimate it.
        bind([](const TVKSaveSettings&) {},
             [this](TVKSaveSettings&) {
                 // This goes to the shared load settings, not to the record. Nothing needs loading
                 // in return, since the binding of useOriginalJPEGQuality already sets the check
                 // box.
                 MySingleton<TVKSettings>::instance().load.estimateJPEGQuality = ui.cbEstimated->isChecked();
             });
    }

private:
    Ui::DlgWriteJPEGClass ui;
};

}  // namespace

DlgWriteSettingsPanel* createJpegPanel()
{
    return new DlgWriteJPEG;
}
