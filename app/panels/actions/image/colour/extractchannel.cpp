/*
 * Builds a panel that picks one of four channels and stores its number: 0 for rbR, 1 for rbG, 2
 * for rbB and 3 for rbA.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_extractchannel.h"

namespace {

class DlgConvertExtractChan : public BoundPanel {
public:
    DlgConvertExtractChan()
    {
        Ui::DlgConvertExtractChanClass ui;
        ui.setupUi(this);
        const QList<QRadioButton*> channels = {ui.rbR, ui.rbG, ui.rbB, ui.rbA};
        const auto read = [=](ParamList& params) {
            params["channel"] = ui.rbG->isChecked()   ? 1
                                : ui.rbB->isChecked() ? 2
                                : ui.rbA->isChecked() ? 3
                                                      : 0;
        };
        // The list is in the order of these numbers. value() returns rbR for an index outside it,
        // such as -1 or 7.
        bind(read, [=](const ParamList& params) {
            channels.value(params["channel"].toInt(), ui.rbR)->setChecked(true);
        });
        report({ui.rbR, ui.rbG, ui.rbB, ui.rbA});
    }
};

}  // namespace

QWidget* createExtractChannelPanel()
{
    return new DlgConvertExtractChan;
}
