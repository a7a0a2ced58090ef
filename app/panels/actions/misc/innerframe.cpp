/*
 * Builds a panel with a line colour, a fill colour, an offset and a width.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_innerframe.h"

namespace {

class DlgConvertInnerFrame : public BoundPanel {
public:
    DlgConvertInnerFrame()
    {
        Ui::DlgConvertInnerFrameClass ui;
        ui.setupUi(this);
        // Lets the fill be partly transparent; the line colour keeps the button's usual setting.
        ui.cpFillColor->hasAlpha = true;
        bind("color", ui.cpColor);
        bind("fill_color", ui.cpFillColor);
        bind("offset", ui.sbDistance);
        bind("width", ui.sbWidth);
    }
};

}  // namespace

QWidget* createInnerFramePanel()
{
    return new DlgConvertInnerFrame;
}
