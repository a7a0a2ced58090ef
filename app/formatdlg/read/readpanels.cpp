/*
 * Builds the panels with the options for reading single formats. Each constructor sets up its form
 * and binds the widgets to members of TVKLoadSettings, which ties a panel to its part of the
 * record. Most panels need just that; some also fill a combo box, and the FITS panel supplies its
 * own functions for showing and storing. Other code gets the panels through the create functions
 * at the end.
 */
#include "app/formatdlg/read/readpanels.h"

#include "ui_readcameraraw.h"
#include "ui_readfits.h"
#include "ui_readhdri.h"
#include "ui_readopenexr.h"
#include "ui_readpcd.h"
#include "ui_readpdf.h"
#include "ui_readpsd.h"

namespace {

class DlgReadCRaw : public DlgReadSettingsPanel {
public:
    DlgReadCRaw()
    {
        // Only needed during construction: the widgets belong to the panel afterwards, and the
        // bindings hold pointers to them.
        Ui::DlgReadCRaw ui;
        ui.setupUi(this);
        bind(&TVKLoadSettings::RAWFlag, ui.cbRAW_2);
        bind(&TVKLoadSettings::RAWColorMatrix, ui.cbColorMatrix);
        // The two balance ticks are bound independently. Nothing in this class makes one switch
        // off the other.
        bind(&TVKLoadSettings::RAWAutoBalance, ui.cbWhiteBal);
        bind(&TVKLoadSettings::RAWCameraBalance, ui.cbCameraBal);
        bind(&TVKLoadSettings::RAWAutoBrightness, ui.cbAutoBright);
        bind(&TVKLoadSettings::RAWBrightness, ui.sbBright);
        bind(&TVKLoadSettings::RAWRedScaling, ui.sbRed);
        bind(&TVKLoadSettings::RAWBlueScaling, ui.sbBlue);
        bind(&TVKLoadSettings::RAWsRGB, ui.cbSRGB);
    }
};

class DlgReadPDF : public DlgReadSettingsPanel {
public:
    DlgReadPDF()
    {
        Ui::DlgReadPDF ui;
        ui.setupUi(this);
        // Inserting at 1 keeps an entry that the form has at index 0 in front. The sizes follow
        // it, so 11x17 gets index 1 and A4 index 6.
        ui.cbPageSize->insertItems(1, {"11x17", "A0", "A1", "A2", "A3", "A4", "A5", "B4", "B5"});
        bind(&TVKLoadSettings::PDFPageSize, ui.cbPageSize);
        bind(&TVKLoadSettings::PDFDpi, ui.sbRes);
        bind(&TVKLoadSettings::PDFCIE, ui.cbCIE);
    }
};

class DlgReadOpenEXR : public DlgReadSettingsPanel {
public:
    DlgReadOpenEXR()
    {
        Ui::DlgReadOpenEXR ui;
        ui.setupUi(this);
        // The HDRI form also has an sbGamma, but it is bound to HDRGamma, so the two formats keep
        // separate values.
        bind(&TVKLoadSettings::EXRGamma, ui.sbGamma);
    }
};

class DlgReadHDRI : public DlgReadSettingsPanel {
public:
    DlgReadHDRI()
    {
        Ui::DlgReadHDRI ui;
        ui.setupUi(this);
        bind(&TVKLoadSettings::HDRGamma, ui.sbGamma);
    }
};

class DlgReadPSD : public DlgReadSettingsPanel {
public:
    DlgReadPSD()
    {
        Ui::DlgReadPSD ui;
        ui.setupUi(this);
        bind(&TVKLoadSettings::PSDFixAlpha, ui.cbFixAlpha);
    }
};

class DlgReadPCD : public DlgReadSettingsPanel {
public:
    DlgReadPCD()
    {
        Ui::DlgReadPCD ui;
        ui.setupUi(this);
        // The entries must be in place before a record is shown, since a combo box cannot select
        // an entry that it does not have yet. The plain Base size is at index 2.
        ui.cbSize->addItems({"Base/16 (192x128)", "Base/4 (384x256)", "Base (768x512)", "Base 4 (1024x1536)",
                             "Base 16 (2048x3072)", "Base 64 (4096x6144)"});
        bind(&TVKLoadSettings::PCDBase, ui.cbSize);
    }
};

// A stored mode that is not in the list is kept until the user chooses another.
class DlgReadFITS : public DlgReadSettingsPanel {
public:
    DlgReadFITS()
    {
        Ui::DlgReadFITS ui;
        ui.setupUi(this);
        // Copied out of ui because the functions below run after the constructor has returned and
        // ui is gone. They capture just this pointer.
        QComboBox* const modes = ui.cbSize;
        // An index outside the list leaves the combo box with no current entry, that is, -1. If
        // the list has 3 entries and the record holds 7, the box shows nothing.
        bind([=](const TVKLoadSettings& settings) { modes->setCurrentIndex(settings.FITSMode); },
             [=](TVKLoadSettings& settings) {
                 // Skips the write in that case, so the 7 stays in the record. A plain bind() has
                 // no such test.
                 if (modes->currentIndex() >= 0)
                     settings.FITSMode = modes->currentIndex();
             });
    }
};

}  // namespace

// Each create function returns a new panel without a parent, so the caller has to take ownership
// of it. The classes themselves cannot be named outside this file.
DlgReadSettingsPanel* createReadCameraRawPanel()
{
    return new DlgReadCRaw;
}
DlgReadSettingsPanel* createReadPdfPanel()
{
    return new DlgReadPDF;
}
DlgReadSettingsPanel* createReadOpenExrPanel()
{
    return new DlgReadOpenEXR;
}
DlgReadSettingsPanel* createReadHdriPanel()
{
    return new DlgReadHDRI;
}
DlgReadSettingsPanel* createReadPsdPanel()
{
    return new DlgReadPSD;
}
DlgReadSettingsPanel* createReadPcdPanel()
{
    return new DlgReadPCD;
}
DlgReadSettingsPanel* createReadFitsPanel()
{
    return new DlgReadFITS;
}
