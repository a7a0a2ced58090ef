/*
 * Builds a panel that chooses a retro look from a strip of thumbnails and adds an optional
 * vignette. The thread renders the looks for the model, whose rows are also the effect numbers
 * given to the library. The vignette has no switch of its own in the parameters: a "power" of 0
 * means off.
 */
#include "app/panels/actions/misc/looks/presetmodel.h"
#include "app/panels/actions/misc/looks/thumblist.h"
#include "libtvk/api/look.h"
#include "ui_retro.h"

namespace {

class RetroThread : public ConvertActionThread {
    int presetCount() const override { return tvkRetroLooks; }
    bool applyPreset(TVK_BITMAP* source, TVK_BITMAP* result, int index) const override
    {
        // Both calls return nonzero on failure. The effect changes its bitmap in place, so it
        // works on a copy and leaves the shared sample intact for the next preset.
        return !tvkCopy(source, result, nullptr) && !tvkEffect(result, index);
    }
};

class RetroModel : public ConvertActionModel {
public:
    explicit RetroModel(QObject* parent) : ConvertActionModel(std::make_unique<RetroThread>(), parent) {}

private:
    QString nameOf(int row) const override { return QString("Retro %1").arg(row); }
};

class DlgConvertRetro : public PresetPanel {
public:
    DlgConvertRetro()
    {
        Ui::DlgConvertRetro ui;
        ui.setupUi(this);
        bindPresets(ui.lvThumb, ThumbLayout::Strip, new RetroModel(this));
        // Copying ui copies only the widget pointers, which stay valid after the constructor.
        const auto read = [ui](ParamList& params) {
            params["power"] = ui.gbVignette->isChecked() ? ui.sbPower->value() : 0.0;
        };
        const auto write = [ui](const ParamList& params) {
            const double power = params["power"].toDouble();
            ui.gbVignette->setChecked(power > 0.01);
            // With the vignette off, the box gets 1, so that checking the group later has a
            // visible effect. A power of 0.5 checks the group and is shown; 0 clears it and shows
            // 1.
            ui.sbPower->setValue(ui.gbVignette->isChecked() ? power : 1);
        };
        bind(read, write);
        report({ui.gbVignette, ui.sbPower});
    }
};

}  // namespace

QWidget* createRetroPanel()
{
    return new DlgConvertRetro;
}
