/*
 * Edits a rotation, either taken from the EXIF data or given as an angle, with smoothing, cropping
 * and a background colour. The angle is stored in the spin box alone; the slider and the menu are
 * other ways to set it. The slider has its own pairing here, so that it can't round the angle in
 * the box.
 */
#include <QMenu>

#include "app/panels/actions/boundpanel.h"
#include "ui_rotate.h"

namespace {

class DlgConvertRotate : public BoundPanel {
public:
    DlgConvertRotate()
    {
        ui.setupUi(this);
        ui.cpBackColor->setCurrentColor(Qt::white);
        ui.cpBackColor->hasAlpha = true;
        pairWholeDegrees();
        connect(ui.tbMenu, &QToolButton::clicked, this, &DlgConvertRotate::onMenuValue);

        bind("byexif", ui.rbExif, ui.rbAngle);
        bind("angle", ui.sbAngle);
        bind("smooth", ui.cbSmooth);
        bind("crop", ui.cbCrop);
        bind("color", ui.cpBackColor);
        bind("orient", ui.cbOrient);
    }

private:
    // The slider shows whole degrees, while the box keeps the fraction.
    void pairWholeDegrees()
    {
        connect(ui.hsAngle, &QSlider::valueChanged, ui.sbAngle, &QDoubleSpinBox::setValue);
        connect(ui.sbAngle, QOverload<double>::of(&QDoubleSpinBox::valueChanged), ui.hsAngle,
                [this](double angle) {
                    // An angle of 12.7 moves the slider to 12. Without the blocker, the slider
                    // would send 12 back and the fraction would be lost.
                    const QSignalBlocker blocker(ui.hsAngle);
                    ui.hsAngle->setValue(int(angle));
                });
    }

    void onMenuValue()
    {
        const std::pair<QString, int> entries[] = {
            {QCoreApplication::translate("DlgConvertRotate", "180° left"), -180},
            {QCoreApplication::translate("DlgConvertRotate", "90° left"), -90},
            {"0°", 0},
            {QCoreApplication::translate("DlgConvertRotate", "90° right"), 90},
            {QCoreApplication::translate("DlgConvertRotate", "180° right"), 180},
        };
        QMenu menu;
        for (const auto& [text, angle] : entries)
            menu.addAction(text)->setData(angle);
        // exec() waits for the choice and returns null if the menu is closed without one; the
        // angle then stays as it is.
        if (const QAction* const chosen = menu.exec(ui.tbMenu->mapToGlobal(ui.tbMenu->rect().topRight())))
            ui.sbAngle->setValue(chosen->data().toInt());
    }

    Ui::DlgConvertRotateClass ui;
};

}  // namespace

QWidget* createRotatePanel()
{
    return new DlgConvertRotate;
}
