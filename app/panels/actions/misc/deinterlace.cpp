/*
 * Builds a panel with two either-or choices about the fields of an interlaced picture. Both are
 * stored as a library flag or 0, under separate keys.
 */
#include "app/panels/actions/boundpanel.h"
#include "libtvk/api/distort.h"
#include "ui_deinterlace.h"

namespace {

class DlgConvertDeinterlace : public BoundPanel {
public:
    DlgConvertDeinterlace()
    {
        Ui::DlgConvertDeinterlaceClass ui;
        ui.setupUi(this);
        // Users count lines from 1, so their even lines are the library's odd rows.
        bindFlag("eliminate", tvkDeinterlaceOddRows, ui.rbEven, ui.rbOdd);
        bindFlag("new_fields", tvkDeinterlaceDuplicate, ui.rbDup, ui.rbInterp);
    }

private:
    void bindFlag(const char* key, int flag, QRadioButton* set, QRadioButton* clear)
    {
        // A stored number other than the flag selects the second button.
        bind([=](ParamList& params) { params[key] = set->isChecked() ? flag : 0; },
             [=](const ParamList& params) { (params[key].toInt() == flag ? set : clear)->setChecked(true); });
        // One button is enough as long as the two exclude each other, since choosing either one
        // toggles this one.
        report({set});
    }
};

}  // namespace

QWidget* createDeinterlacePanel()
{
    return new DlgConvertDeinterlace;
}
