// Formats whose options are a few ticks.
#include "app/formatdlg/write/writepanels.h"
#include "ui_writebmp.h"
#include "ui_writegif.h"
#include "ui_writepcx.h"
#include "ui_writetga.h"

namespace {

// The two ticks are bound to separate members, so each combination of them can be stored.
class DlgWriteBMP : public DlgWriteSettingsPanel {
public:
    DlgWriteBMP()
    {
        // A local is enough: the form's widgets become children of the panel, and bind() and
        // report() are given pointers to the widgets, not to ui.
        Ui::DlgWriteBMPClass ui;
        ui.setupUi(this);
        bind(&TVKSaveSettings::BMPCompress, ui.cbBmpRle);
        bind(&TVKSaveSettings::OS2Header, ui.cbBmpOs2);
        report({ui.cbBmpRle, ui.cbBmpOs2});
    }
};

class DlgWriteGIF : public DlgWriteSettingsPanel {
public:
    DlgWriteGIF()
    {
        Ui::DlgWriteGIFClass ui;
        ui.setupUi(this);
        bind(&TVKSaveSettings::GIFInterlaced, ui.cbGifInter);
        bind(&TVKSaveSettings::GIF87aHeader, ui.cbGif87);
        report({ui.cbGifInter, ui.cbGif87});
    }
};

class DlgWritePCX : public DlgWriteSettingsPanel {
public:
    DlgWritePCX()
    {
        Ui::DlgWritePCXClass ui;
        ui.setupUi(this);
        bind(&TVKSaveSettings::PCXCompress, ui.cbPcxRle);
        report({ui.cbPcxRle});
    }
};

class DlgWriteTGA : public DlgWriteSettingsPanel {
public:
    DlgWriteTGA()
    {
        Ui::DlgWriteTGAClass ui;
        ui.setupUi(this);
        bind(&TVKSaveSettings::TGACompress, ui.cbTgaRle);
        bind(&TVKSaveSettings::TGABottomUp, ui.cbTgaBottom);
        // Only the compression tick is passed to report(). The bottom-up tick is still bound, so
        // its value is shown and stored like the other.
        report({ui.cbTgaRle});
    }
};

}  // namespace

// The panel classes are local to this file, so these functions are the way to create them. No
// parent is passed, so the caller must take ownership of the panel.
DlgWriteSettingsPanel* createBmpPanel()
{
    return new DlgWriteBMP;
}
DlgWriteSettingsPanel* createGifPanel()
{
    return new DlgWriteGIF;
}
DlgWriteSettingsPanel* createPcxPanel()
{
    return new DlgWritePCX;
}
DlgWriteSettingsPanel* createTgaPanel()
{
    return new DlgWriteTGA;
}
