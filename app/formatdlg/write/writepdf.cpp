/*
 * Offers the PDF compression for black and white, grey and colour images, along with a JPEG
 * quality. Its lists are filled in code, so that the words in them can be translated while names
 * such as LZW stay as they are.
 */
#include <QCoreApplication>

#include "app/formatdlg/write/writepanels.h"
#include "ui_writepdf.h"

namespace {

class DlgWritePDF : public DlgWriteSettingsPanel {
public:
    DlgWritePDF()
    {
        Ui::DlgWritePDFClass ui;
        ui.setupUi(this);
        const QString none = QCoreApplication::translate("Write", "None");
        const QString packbits = QCoreApplication::translate("Write", "Packbits");
        // FAX is a code for black and white, so only this list has it and only the others have
        // JPEG. This puts ZIP at position 4 here and at 3 there.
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

}  // namespace

DlgWriteSettingsPanel* createPdfPanel()
{
    return new DlgWritePDF;
}
