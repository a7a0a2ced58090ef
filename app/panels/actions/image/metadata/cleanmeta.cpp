/*
 * Turns six check boxes into the single number "flags" and back, one bit for each box. The widgets
 * belong to the panel, so the lambdas may keep pointers to them after the local ui struct is gone.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_cleanmeta.h"

namespace {

class DlgConvertCleanMeta : public BoundPanel {
public:
    DlgConvertCleanMeta()
    {
        Ui::DlgConvertCleanMetaClass ui;
        ui.setupUi(this);
        // The position in this list is the bit number, so reordering it changes the meaning of
        // stored flags. Comment and XMP checked give 1 | 4 = 5.
        const QList<QCheckBox*> bits = {ui.cbComment,   ui.cbExif, ui.cbXmp,
                                        ui.cbExifThumb, ui.cbIptc, ui.cbIcc};
        const auto read = [=](ParamList& params) {
            unsigned flags = 0;
            for (int bit = 0; bit < bits.size(); ++bit)
                flags |= unsigned(bits[bit]->isChecked()) << bit;
            params["flags"] = flags;
        };
        const auto write = [=](const ParamList& params) {
            const unsigned flags = params["flags"].toUInt();
            for (int bit = 0; bit < bits.size(); ++bit)
                bits[bit]->setChecked(flags >> bit & 1);
        };
        bind(read, write);
        report({bits.begin(), bits.end()});
    }
};

}  // namespace

QWidget* createCleanMetaPanel()
{
    return new DlgConvertCleanMeta;
}
