/*
 * Builds a panel that offers six square sizes, 3x3 to 13x13, and stores the side length instead of
 * the list index.
 */
#include "app/panels/actions/boundpanel.h"
#include "ui_filtersize.h"

namespace {

class DlgConvertFilter : public BoundPanel {
public:
    DlgConvertFilter()
    {
        Ui::DlgConvertFilterClass ui;
        ui.setupUi(this);
        // The lambdas below outlive the local ui, so they copy this pointer.
        QComboBox* const sizes = ui.cbSize;
        for (const int size : {3, 5, 7, 9, 11, 13})
            sizes->addItem(QString("%1x%1").arg(size), size);
        // findData() gives -1 for a size that isn't listed, such as 4, and select() then takes the
        // first entry, 3x3.
        bind([=](ParamList& params) { params["size"] = sizes->currentData(); },
             [=](const ParamList& params) { select(sizes, sizes->findData(params["size"].toInt())); });
        report({sizes});
    }
};

}  // namespace

QWidget* createFilterPanel()
{
    return new DlgConvertFilter;
}
