/*
 * Sets the watermark file, its opacity, position and offsets, and one of four size modes. All but
 * the file use plain bindings; bindFile() also keeps the list of recent files in the program
 * settings.
 */
#include <QSettings>

#include "app/core/settings/generalsettings.h"
#include "app/core/singleton.h"
#include "app/panels/actions/boundpanel.h"
#include "ui_watermark.h"

namespace {

class DlgConvertWatermark : public BoundPanel {
public:
    DlgConvertWatermark()
    {
        Ui::DlgConvertWatermarkClass ui;
        ui.setupUi(this);
        bindFile(ui.leFilename);
        bind("opacity", ui.sbOpacity);
        bind("no_alpha", ui.cbAlpha);
        bind("position", ui.cbPosition);
        bind("delta_x", ui.sbX);
        bind("delta_y", ui.sbY);
        bind("perc", ui.sbPerc);
        bind("size", {ui.rbNormal, ui.rbRepeat, ui.rbSketch, ui.rbPerc}, ui.rbNormal);
    }

private:
    // All watermark panels share one file history.
    void bindFile(MyFileComboEdit* file)
    {
        const char* const historyKey = "Watermark/history";
        // Fetches the settings anew on each call, so the lambda below needs to hold no reference
        // to them.
        const auto store = []() -> QSettings& { return MySingleton<GeneralSettings>::instance().store(); };
        file->addHistory(store().value(historyKey).toStringList());
        const auto read = [=](ParamList& params) {
            // Reading the parameters has a side effect: it also saves the history, which a panel
            // created later loads in its constructor.
            store().setValue(historyKey, file->history());
            params["filename"] = file->folder();
        };
        bind(read, [=](const ParamList& params) { file->setFolder(params["filename"].toString()); });
        connect(file, &MyFileComboEdit::filenameChanged, this, &DlgConvertPanel::settingsChanged);
    }
};

}  // namespace

QWidget* createWatermarkPanel()
{
    return new DlgConvertWatermark;
}
