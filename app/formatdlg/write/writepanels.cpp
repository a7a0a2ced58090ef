/*
 * Implements the helpers that the output panels share and, on top of them, a panel class for each
 * format. A constructor sets up its form, fills the combo boxes, links widgets that depend on each
 * other, binds widgets to fields of the save settings and mostly ends by naming the widgets whose
 * changes are to be announced. After that the signal connections and bindings do the work. The
 * classes stay private to this unit, and callers get them through the factory functions at the
 * end.
 */
#include "app/formatdlg/write/writepanels.h"

#include <QAbstractButton>
#include <QCoreApplication>
#include <QSlider>
#include <QSpinBox>

#include "app/core/settings/tvksettings.h"
#include "ui_writeavif.h"
#include "ui_writebmp.h"
#include "ui_writegif.h"
#include "ui_writeheic.h"
#include "ui_writejp2k.h"
#include "ui_writejpeg.h"
#include "ui_writejpegxl.h"
#include "ui_writejpegxr.h"
#include "ui_writepcx.h"
#include "ui_writepdf.h"
#include "ui_writepng.h"
#include "ui_writetga.h"
#include "ui_writetiff.h"
#include "ui_writewebp.h"

// Connects the notify signal of each widget's main property straight to settingsChanged, which
// takes no arguments and so accepts a signal with any. The main property must have a notify
// signal, or the connection fails with no more than a warning. Such signals also fire when code
// changes a value, not just the user.
void DlgWriteSettingsPanel::report(const std::vector<QWidget*>& widgets)
{
    for (QWidget* const widget : widgets)
        connect(widget, mainProperty(widget).notifySignal(), this,
                QMetaMethod::fromSignal(&DlgWriteSettingsPanel::settingsChanged));
}

// The two connections form a loop that ends by itself, because setValue emits nothing when the
// value stays the same: typing 75 moves the slider to 75, which sets the box to 75 again and
// stops. Both need the same range. With a slider ending at 100, a 150 in the box would be pulled
// back to 100. Nothing is copied on connecting, so they should also start out equal.
void DlgWriteSettingsPanel::pair(QSlider* slider, QSpinBox* box)
{
    connect(slider, &QSlider::valueChanged, box, &QSpinBox::setValue);
    connect(box, QOverload<int>::of(&QSpinBox::valueChanged), slider, &QSlider::setValue);
}

// The signal toggled comes only with a change, so the first state has to be set by hand; otherwise
// the widgets would keep the state from the form until the first click. In a group of radio
// buttons, checking another button sends toggled(false) here and disables the widgets.
void DlgWriteSettingsPanel::enableWith(QAbstractButton* button, const std::vector<QWidget*>& widgets)
{
    for (QWidget* const widget : widgets) {
        connect(button, &QAbstractButton::toggled, widget, &QWidget::setEnabled);
        widget->setEnabled(button->isChecked());
    }
}

// The mirror image of enableWith: toggled(true) calls setDisabled(true). A widget should depend on
// one button only, since with two the last one toggled would decide.
void DlgWriteSettingsPanel::enableWithout(QAbstractButton* button, const std::vector<QWidget*>& widgets)
{
    for (QWidget* const widget : widgets) {
        connect(button, &QAbstractButton::toggled, widget, &QWidget::setDisabled);
        widget->setDisabled(button->isChecked());
    }
}

namespace {

// Besides its record, this panel writes to the program's load settings when it is stored. It keeps
// the form as a member, because that step reads a check box long after construction.
class DlgWriteJPEG : public DlgWriteSettingsPanel {
public:
    DlgWriteJPEG()
    {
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
        // A source's quality is known only if the reader is told to estimate it.
        bind([](const TVKSaveSettings&) {},
             [this](TVKSaveSettings&) {
                 // The target is the shared load settings, whichever record is being edited. The
                 // loading half is empty because the binding of useOriginalJPEGQuality already
                 // fills the check box.
                 MySingleton<TVKSettings>::instance().load.estimateJPEGQuality = ui.cbEstimated->isChecked();
             });
    }

private:
    Ui::DlgWriteJPEGClass ui;
};

// No PNG option depends on another, so binding and reporting are all it takes.
class DlgWritePNG : public DlgWriteSettingsPanel {
public:
    DlgWritePNG()
    {
        ui.setupUi(this);
        bind(&TVKSaveSettings::PNGInterlaced, ui.cbPngInter);
        bind(&TVKSaveSettings::PNGCompressionLevel, ui.sbPngComp);
        bind(&TVKSaveSettings::PNGFilter, ui.cbPngFilter);
        report({ui.cbPngInter, ui.sbPngComp, ui.cbPngFilter});
    }

private:
    Ui::DlgWritePNGClass ui;
};

// Black and white images have their own compression list, apart from the one for other images. The
// quality applies to JPEG compression alone and is enabled only for it.
class DlgWriteTIFF : public DlgWriteSettingsPanel {
public:
    DlgWriteTIFF()
    {
        ui.setupUi(this);
        const QStringList plain = {QCoreApplication::translate("Write", "None"),
                                   QCoreApplication::translate("Write", "Packbits")};
        // The two lists agree only in their first three entries: ZIP is at 3 here but at 4 in the
        // second list, where the predictor variant comes before it.
        ui.cbTiffComp1->addItems(plain + QStringList{"LZW", "ZIP", "CCITT G3", "CCITT G3-2D", "CCITT G4"});
        ui.cbTiffComp2->addItems(plain + QStringList{"LZW", "LZW + Predictor", "ZIP", "JPEG"});
        connect(ui.cbTiffComp2, QOverload<int>::of(&QComboBox::currentIndexChanged), this,
                &DlgWriteTIFF::onCompression);
        // Connected after the list was filled, so the first state of the quality controls has to
        // be set here.
        onCompression(ui.cbTiffComp2->currentIndex());

        bind(&TVKSaveSettings::TIFFQuality, ui.sbQuality);
        bind(&TVKSaveSettings::TIFFOnlyOneStrip, ui.cbOneStrip);
        bind(&TVKSaveSettings::TIFFCompress, ui.cbTiffComp2);
        bind(&TVKSaveSettings::TIFFBinaryCompress, ui.cbTiffComp1);
        report({ui.cbTiffComp1, ui.cbTiffComp2, ui.cbOneStrip, ui.sbQuality});
    }

private:
    void onCompression(int index)
    {
        // The position of JPEG in cbTiffComp2: two plain entries, then LZW, LZW + Predictor and
        // ZIP at 2 to 4. It must follow any change to that list. In cbTiffComp1 position 5 is
        // CCITT G3-2D, which is why that box is not connected.
        const int jpeg = 5;
        ui.label_6->setEnabled(index == jpeg);
        ui.sbQuality->setEnabled(index == jpeg);
    }

    Ui::DlgWriteTIFFClass ui;
};

// The target is a quality, a file size or lossless, picked by radio buttons. The first two enable
// their own controls; lossless has none, so it leaves both sets disabled.
class DlgWriteWebP : public DlgWriteSettingsPanel {
public:
    DlgWriteWebP()
    {
        Ui::DlgWriteWebPClass ui;
        ui.setupUi(this);
        pair(ui.hsQuality, ui.sbQuality);
        enableWith(ui.rbQuality, {ui.hsQuality, ui.sbQuality, ui.label_7, ui.label_8});
        enableWith(ui.rbSize, {ui.sbSize});

        // The position of rbLossless in the list given to bind, counted from 0 after quality and
        // size. Reordering the buttons means changing this too.
        const int lossless = 2;
        bind(&TVKSaveSettings::WebPQuality, ui.sbQuality);
        bind(&TVKSaveSettings::WebPFileSize, ui.sbSize);
        bind(&TVKSaveSettings::WebPMethod, {ui.rbQuality, ui.rbSize, ui.rbLossless}, lossless);
        bind(&TVKSaveSettings::WebPCompress, ui.sbCompress);
        bind(&TVKSaveSettings::WebPStrength, ui.sbStrength);
        bind(&TVKSaveSettings::WebPSharpness, ui.sbSharpness);
        bind(&TVKSaveSettings::WebPPreset, ui.cbPreset);
        bind(&TVKSaveSettings::WebPSharpYuv, ui.cbUseSharpYuv);
        report({ui.sbQuality, ui.rbQuality, ui.rbSize, ui.rbLossless, ui.sbStrength, ui.sbCompress,
                ui.sbSharpness, ui.sbSize, ui.cbPreset});
    }
};

// The colour formats are added here in order of falling chroma resolution. They carry no codes, so
// an entry may not be moved or inserted without regard to the stored values.
class DlgWriteJpegXR : public DlgWriteSettingsPanel {
public:
    DlgWriteJpegXR()
    {
        Ui::DlgWriteJpegXR ui;
        ui.setupUi(this);
        pair(ui.hsQuality, ui.sbQuality);
        ui.cbColor->addItems({"YUV 444", "YUV 422 ", "YUV 420"});
        bind(&TVKSaveSettings::JpegXRQuality, ui.sbQuality);
        bind(&TVKSaveSettings::JpegXRColorFormat, ui.cbColor);
        bind(&TVKSaveSettings::JpegXRFilter, ui.cbFilter);
        report({ui.sbQuality, ui.cbColor, ui.cbFilter});
    }
};

// Four radio buttons share the one field JP2KMode, while quality, rate and size each have a field
// of their own. Switching the mode therefore only disables the other controls and does not clear
// them.
class DlgWriteJP2K : public DlgWriteSettingsPanel {
public:
    DlgWriteJP2K()
    {
        Ui::DlgWriteJP2KClass ui;
        ui.setupUi(this);
        pair(ui.hsJp2Quality, ui.sbJp2Quality);
        enableWith(ui.rbJp2Quality, {ui.hsJp2Quality, ui.sbJp2Quality, ui.label_14, ui.label_15});
        enableWith(ui.rbJp2Rate, {ui.sbJp2Rate});
        enableWith(ui.rbJp2Size, {ui.sbJp2Size});

        // Lossless comes first in the button list below, hence 0; in the WebP panel it comes last.
        const int lossless = 0;
        bind(&TVKSaveSettings::JP2KMode, {ui.rbJp2Lossless, ui.rbJp2Quality, ui.rbJp2Rate, ui.rbJp2Size},
             lossless);
        bind(&TVKSaveSettings::JP2KQuality, ui.sbJp2Quality);
        bind(&TVKSaveSettings::JP2KRatio, ui.sbJp2Rate);
        bind(&TVKSaveSettings::JP2KFileSize, ui.sbJp2Size);
        report({ui.sbJp2Quality, ui.rbJp2Lossless, ui.rbJp2Quality, ui.rbJp2Rate, ui.rbJp2Size});
    }
};

// The slider needs no binding, since pair() passes on what is loaded into the box.
class DlgWriteHeic : public DlgWriteSettingsPanel {
public:
    DlgWriteHeic()
    {
        Ui::DlgWriteHeic ui;
        ui.setupUi(this);
        pair(ui.hsQuality, ui.sbQuality);
        bind(&TVKSaveSettings::HeicQuality, ui.sbQuality);
        report({ui.sbQuality});
    }
};

// The mode is a plain flag in the record but two radio buttons in the form, so it is bound through
// functions instead of a widget.
class DlgWriteJPEGXL : public DlgWriteSettingsPanel {
public:
    DlgWriteJPEGXL()
    {
        Ui::DlgWriteJPEGXLClass ui;
        ui.setupUi(this);
        pair(ui.hsQuality, ui.sbQuality);
        enableWith(ui.rbQuality, {ui.hsQuality, ui.sbQuality, ui.label_14, ui.label_15});

        // Loading checks one button and relies on the two being exclusive to clear the other. The
        // functions capture ui by value: it is local to the constructor, but the widgets it points
        // to live as long as the panel.
        bind(
            [ui](const TVKSaveSettings& s) {
                (s.JpegXLLossless ? ui.rbLossless : ui.rbQuality)->setChecked(true);
            },
            [ui](TVKSaveSettings& s) { s.JpegXLLossless = ui.rbLossless->isChecked(); });
        bind(&TVKSaveSettings::JpegXLQuality, ui.sbQuality);
        bind(&TVKSaveSettings::JpegXLEffort, ui.sbCompression);
        report({ui.sbQuality, ui.rbQuality, ui.sbCompression});
    }
};

// Colour and alpha can be made lossless independently, each switch governing its own pair of
// limits. The colour switch also locks the chroma format, as subsampling discards data.
class DlgWriteAvif : public DlgWriteSettingsPanel {
public:
    DlgWriteAvif()
    {
        Ui::DlgWriteAvif ui;
        ui.setupUi(this);
        ui.cbFormat->addItems({"444", "422", "420"});
        enableWithout(ui.cbColorLossless, {ui.label_4, ui.sbColorMin, ui.label_5, ui.sbColorMax});
        enableWithout(ui.cbColorLossless, {ui.label_2, ui.cbFormat});  // only 444 is lossless
        enableWithout(ui.cbAlphaLossless, {ui.label_6, ui.sbAlphaMin, ui.label_7, ui.sbAlphaMax});

        bind(&TVKSaveSettings::AvifFormat, ui.cbFormat);
        bind(&TVKSaveSettings::AvifSpeed, ui.sbSpeed);
        bind(&TVKSaveSettings::AvifColorLossless, ui.cbColorLossless);
        bind(&TVKSaveSettings::AvifColorMin, ui.sbColorMin);
        bind(&TVKSaveSettings::AvifColorMax, ui.sbColorMax);
        bind(&TVKSaveSettings::AvifAlphaLossless, ui.cbAlphaLossless);
        bind(&TVKSaveSettings::AvifAlphaMin, ui.sbAlphaMin);
        bind(&TVKSaveSettings::AvifAlphaMax, ui.sbAlphaMax);
        report({ui.cbFormat, ui.sbSpeed, ui.cbColorLossless, ui.sbColorMin, ui.sbColorMax, ui.cbAlphaLossless,
                ui.sbAlphaMin, ui.sbAlphaMax});
    }
};

// Compression is chosen separately for black and white, grey and colour images, while the one JPEG
// quality serves both grey and colour.
class DlgWritePDF : public DlgWriteSettingsPanel {
public:
    DlgWritePDF()
    {
        Ui::DlgWritePDFClass ui;
        ui.setupUi(this);
        const QString none = QCoreApplication::translate("Write", "None");
        const QString packbits = QCoreApplication::translate("Write", "Packbits");
        // FAX compression works on black and white only, and JPEG is no use there, so the lists
        // differ. Packbits is therefore at position 2 here but at 1 in the other two boxes.
        ui.cbCompBW->addItems({none, "FAX", packbits, "LZW", "ZIP"});
        for (QComboBox* const combo : {ui.cbCompGrey, ui.cbCompColor})
            combo->addItems({none, packbits, "LZW", "ZIP", "JPEG"});
        bind(&TVKSaveSettings::PDFJpegQuality, ui.sbQuality);
        bind(&TVKSaveSettings::PDFBinaryCompress, ui.cbCompBW);
        bind(&TVKSaveSettings::PDFGreyscaleCompress, ui.cbCompGrey);
        bind(&TVKSaveSettings::PDFColorCompress, ui.cbCompColor);
        report({ui.sbQuality, ui.cbCompBW, ui.cbCompGrey, ui.cbCompColor});
    }
};

// Two independent options, with no widget to fill, pair or disable.
class DlgWriteBMP : public DlgWriteSettingsPanel {
public:
    DlgWriteBMP()
    {
        Ui::DlgWriteBMPClass ui;
        ui.setupUi(this);
        bind(&TVKSaveSettings::BMPCompress, ui.cbBmpRle);
        bind(&TVKSaveSettings::OS2Header, ui.cbBmpOs2);
        report({ui.cbBmpRle, ui.cbBmpOs2});
    }
};

// Both options stand alone, so the form keeps its designed state until a record is loaded.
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

// A single compression option makes up the whole panel.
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

// Compression and row order are separate fields, and neither limits the other.
class DlgWriteTGA : public DlgWriteSettingsPanel {
public:
    DlgWriteTGA()
    {
        Ui::DlgWriteTGAClass ui;
        ui.setupUi(this);
        bind(&TVKSaveSettings::TGACompress, ui.cbTgaRle);
        bind(&TVKSaveSettings::TGABottomUp, ui.cbTgaBottom);
        report({ui.cbTgaRle});
    }
};

}  // namespace

// This factory and those below return a new panel without a parent. The caller has to put it into
// a layout or tab widget, whose parent then deletes it.
DlgWriteSettingsPanel* createJpegPanel()
{
    return new DlgWriteJPEG;
}
DlgWriteSettingsPanel* createPngPanel()
{
    return new DlgWritePNG;
}
DlgWriteSettingsPanel* createTiffPanel()
{
    return new DlgWriteTIFF;
}
DlgWriteSettingsPanel* createWebpPanel()
{
    return new DlgWriteWebP;
}
DlgWriteSettingsPanel* createJpegXrPanel()
{
    return new DlgWriteJpegXR;
}
DlgWriteSettingsPanel* createJp2kPanel()
{
    return new DlgWriteJP2K;
}
DlgWriteSettingsPanel* createHeicPanel()
{
    return new DlgWriteHeic;
}
DlgWriteSettingsPanel* createJpegXlPanel()
{
    return new DlgWriteJPEGXL;
}
DlgWriteSettingsPanel* createAvifPanel()
{
    return new DlgWriteAvif;
}
DlgWriteSettingsPanel* createPdfPanel()
{
    return new DlgWritePDF;
}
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
