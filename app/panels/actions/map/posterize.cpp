/*
 * Builds a panel with a list of colour counts, stored under "count" as the number itself and not
 * as a list position.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_posterize.h"

namespace {

class DlgConvertPosterize : public BoundPanel {
public:
    DlgConvertPosterize()
    {
        Ui::DlgConvertPosterizeClass ui;
        ui.setupUi(this);
        QComboBox* const counts = ui.cbColors;
        // Doubling from 4 gives 4, 8, 16, 32, 64, 128 and 256. The number is also the item data,
        // which findData searches.
        for (int count = 4; count <= 256; count *= 2)
            counts->addItem(QString::number(count), count);
        counts->setCurrentIndex(counts->count() - 1);
        const auto write = [=](const ParamList& params) {
            // A count that is not offered, such as 100, gives -1 and leaves the selection alone.
            const int entry = counts->findData(params["count"].toInt());
            if (entry >= 0)
                counts->setCurrentIndex(entry);
        };
        bind([=](ParamList& params) { params["count"] = counts->currentData(); }, write);
        report({counts});
    }
};

}  // namespace

QWidget* createPosterizePanel()
{
    return new DlgConvertPosterize;
}
