/*
 * Sets the text of a QR code, its position, margins, scale and border. The text is a template
 * bound by TemplatePanel, and one button adds a map link to it.
 */
#include "app/core/addresses.h"
#include "app/panels/actions/image/overlay/templatepanel.h"
#include "ui_qrcode.h"

namespace {

class DlgConvertQRcode : public TemplatePanel {
public:
    DlgConvertQRcode()
    {
        Ui::DlgConvertQRcode ui;
        ui.setupUi(this);
        ui.tbGps->setIcon(QIcon(":/pexolt/Resources/cmd_position.svg"));
        ui.tbGps->setHidden(!*Address::mapHost);
        // The link goes after the existing text, with tokens for the coordinates in place of fixed
        // numbers.
        connect(ui.tbGps, &QToolButton::clicked, this, [edit = ui.leString] {
            edit->setPlainText(edit->toPlainText() + Address::mapHost +
                               "/maps/search/?api=1&query={EXIF:Latitude(f)},{EXIF:Longitude(f)}");
        });

        bindText(ui.leString, ui.tbString);
        bind("position", ui.cbPosition);
        bind("marginX", ui.sbX);
        bind("marginY", ui.sbY);
        bind("scale", ui.sbScale);
        bind("border", ui.sbBorder);
    }
};

}  // namespace

QWidget* createQrCodePanel()
{
    return new DlgConvertQRcode;
}
