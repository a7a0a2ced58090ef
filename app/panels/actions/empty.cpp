// A panel that shows nothing.
#include "app/convert/actions/dlgconvertpanel.h"

class DlgConvertEmpty : public DlgConvertPanel {
    Q_OBJECT

public:
    // Reports no keys, and setParams() drops whatever it is given, so no setting survives a round
    // trip.
    ParamList getParams() const override { return {}; }
    void setParams(const ParamList&) override {}
};

QWidget* createEmptyPanel()
{
    return new DlgConvertEmpty;
}

#include "empty.moc"
