/*
 * Builds the panel of TIFF options: the constructor fills two compression lists, lets the quality
 * widgets follow the second one and pairs widgets with fields of TVKSaveSettings.
 */
#include <QCoreApplication>

#include "app/formatdlg/write/writepanels.h"
#include "ui_writetiff.h"

namespace {

class DlgWriteTIFF : public DlgWriteSettingsPanel {
public:
    DlgWriteTIFF()
    {
        ui.setupUi(this);
        const QStringList plain = {QCoreApplication::translate("Write", "None"),
                                   QCoreApplication::translate("Write", "Packbits")};
        ui.cbTiffComp1->addItems(plain + QStringList{"LZW", "ZIP", "CCITT G3", "CCITT G3-2D", "CCITT G4"});
        ui.cbTiffComp2->addItems(plain + QStringList{"LZW", "LZW + Predictor", "ZIP", "JPEG"});
        connect(ui.cbTiffComp2, QOverload<int>::of(&QComboBox::currentIndexChanged), this,
                &DlgWriteTIFF::onCompression);
        // The connection reports only later changes, so the state for the entry that is already
        // current has to be set by hand.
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
        // The position in cbTiffComp2, counted from 0: None, Packbits, LZW, LZW + Predictor, ZIP,
        // JPEG. An entry inserted before JPEG shifts it.
        const int jpeg = 5;
        ui.label_6->setEnabled(index == jpeg);
        ui.sbQuality->setEnabled(index == jpeg);
    }

    Ui::DlgWriteTIFFClass ui;
};

}  // namespace

DlgWriteSettingsPanel* createTiffPanel()
{
    return new DlgWriteTIFF;
}
