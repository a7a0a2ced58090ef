/*
 * Builds a panel that chooses a fantasy preset from a grid of thumbnails. The panel creates the
 * model, the model creates and owns the thread, and the thread renders the previews. Preset
 * number, list row and the stored "effect" are the same index, so names and rendering must agree
 * on the order.
 */
#include "app/convert/actions/misc/fantasypresets.h"
#include "app/panels/actions/misc/looks/presetmodel.h"
#include "app/panels/actions/misc/looks/thumblist.h"
#include "ui_fantasy.h"

namespace {

class FantasyThread : public ConvertActionThread {
    int presetCount() const override { return offeredFantasyPresets; }
    bool applyPreset(TVK_BITMAP* source, TVK_BITMAP* result, int index) const override
    {
        return applyFantasyPreset(source, result, index);
    }
};

class FantasyModel : public ConvertActionModel {
public:
    explicit FantasyModel(QObject* parent) : ConvertActionModel(std::make_unique<FantasyThread>(), parent) {}

private:
    QString nameOf(int row) const override { return fantasyPresetName(row); }
};

class DlgConvertFantasy : public PresetPanel {
public:
    DlgConvertFantasy()
    {
        Ui::DlgConvertFantasy ui;
        ui.setupUi(this);
        // The panel is the model's parent, so the model and its thread end with the panel.
        bindPresets(ui.lvThumb, ThumbLayout::Grid, new FantasyModel(this));
    }
};

}  // namespace

QWidget* createFantasyPanel()
{
    return new DlgConvertFantasy;
}
