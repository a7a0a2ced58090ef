/*
 * Builds a panel with a frame width and height, a blur amount with a slider, and a pair of radio
 * buttons that together supply the one parameter "square".
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_blurredframe.h"

namespace {

class DlgConvertBlurredFrame : public BoundPanel {
public:
    DlgConvertBlurredFrame()
    {
        Ui::DlgConvertBlurredFrameClass ui;
        ui.setupUi(this);
        bind("square", ui.rbSquare, ui.rbWidth);
        bind("width", ui.sbWidth);
        bind("height", ui.sbHeight);
        pair(ui.hsBlur, ui.sbBlur, nullptr);
        bind("blur", ui.sbBlur);
    }
};

}  // namespace

QWidget* createBlurredFramePanel()
{
    return new DlgConvertBlurredFrame;
}
