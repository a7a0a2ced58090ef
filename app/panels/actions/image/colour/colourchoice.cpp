// The panels in which a colour is given by its red, green and blue values.
#include "app/panels/actions/boundpanel.h"
#include "ui_replacecolour.h"
#include "ui_transparentcolour.h"

namespace {

// Keeps the spin boxes and the button in sync. Bind the button.
void link(MyColorButton* button, QSpinBox* red, QSpinBox* green, QSpinBox* blue, const QColor& first)
{
    // In Qt 5 this signal is overloaded, so the version with an int has to be named.
    const auto valueChanged = QOverload<int>::of(&QSpinBox::valueChanged);
    QObject::connect(red, valueChanged, button, &MyColorButton::setCurrentRed);
    QObject::connect(green, valueChanged, button, &MyColorButton::setCurrentGreen);
    QObject::connect(blue, valueChanged, button, &MyColorButton::setCurrentBlue);
    // A spin box emits valueChanged only if its value really changes, so the round trip from box
    // to button and back ends once the boxes hold the parts of the colour.
    QObject::connect(button, &MyColorButton::colorChanged, button, [=](QColor colour) {
        red->setValue(colour.red());
        green->setValue(colour.green());
        blue->setValue(colour.blue());
    });
    // Comes after the connections, so that a colorChanged caused by the starting colour also
    // reaches the boxes.
    button->setCurrentColor(first);
}

class DlgConvertReplaceColor : public BoundPanel {
public:
    DlgConvertReplaceColor()
    {
        Ui::DlgConvertReplaceColorClass ui;
        ui.setupUi(this);
        // Takes the height of a text line, so the arrow grows with the font.
        ui.lArrow->setPixmap(QIcon(":/pexolt/Resources/a_bottom.svg").pixmap(fontMetrics().height()));
        link(ui.cpOrgColor, ui.sbOrgR, ui.sbOrgG, ui.sbOrgB, Qt::black);
        link(ui.cpDstColor, ui.sbDstR, ui.sbDstG, ui.sbDstB, Qt::white);
        // The spin boxes aren't bound, as they follow the buttons through link(). Binding them as
        // well would store each colour twice.
        bind("src_color", ui.cpOrgColor);
        bind("dst_color", ui.cpDstColor);
        bind("tolerance", ui.sbTol);
    }
};

class DlgConvertRemoveColor : public BoundPanel {
public:
    DlgConvertRemoveColor()
    {
        Ui::DlgConvertRemoveColor ui;
        ui.setupUi(this);
        link(ui.cpOrgColor, ui.sbOrgR, ui.sbOrgG, ui.sbOrgB, Qt::white);
        bind("color", ui.cpOrgColor);
        bind("tolerance", ui.sbTol);
    }
};

}  // namespace

QWidget* createReplaceColourPanel()
{
    return new DlgConvertReplaceColor;
}

QWidget* createTransparentColourPanel()
{
    return new DlgConvertRemoveColor;
}
