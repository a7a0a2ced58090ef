/*
 * Builds a panel with a background colour, three frames and a shadow. Frames and shadow can be
 * switched off, but are stored differently: a frame that is off has the width -1, while a shadow
 * that is off has no keys at all. Whatever reads the parameters has to respect both forms.
 */
#include "app/panels/actions/boundpanel.h"
#include "app/panels/widgets/widgetvalue.h"
#include "ui_border.h"

namespace {

class DlgConvertBorder : public BoundPanel {
public:
    DlgConvertBorder()
    {
        Ui::DlgConvertBorderClass ui;
        ui.setupUi(this);
        bindOptional("back_color", ui.cpBackColor);
        bind("frame1_radius", ui.sbRadius1);
        bind("frame1_color", ui.cpFrame1);
        bindWidth("frame1_width", ui.gbFrame1, ui.sbFrame1);
        bind("frame2_radius", ui.sbRadius2);
        bind("frame2_color", ui.cpFrame2);
        bindWidth("frame2_width", ui.gbFrame2, ui.sbFrame2);
        bind("frame3_radius", ui.sbRadius3);
        bind("frame3_color", ui.cpFrame3);
        bindWidth("frame3_width", ui.gbFrame3, ui.sbFrame3);
        bindGroup(ui.gbShadow, {{"shadow_radius", ui.sbRadius},
                                {"shadow_depth", ui.sbDepth},
                                {"shadow_direction", ui.cbDirection},
                                {"shadow_color", ui.cpShadowColor}});
        bind("antialias", ui.cbAlias);
    }

private:
    // A disabled frame is stored as a negative width.
    void bindWidth(const char* key, QGroupBox* frame, QSpinBox* box)
    {
        const auto read = [=](ParamList& params) { params[key] = frame->isChecked() ? box->value() : -1; };
        const auto write = [=](const ParamList& params) {
            const QVariant* const given = params.find(key);
            // A missing width counts as -1, so parameters without the key switch the frame off.
            const int width = given ? given->toInt() : -1;
            // Zero still means an enabled frame: 0 and 5 check the box, -1 clears it.
            frame->setChecked(width >= 0);
            // The spin box limits the number to its own range, so -1 need not be what it shows
            // afterwards. The check box alone carries the off state.
            box->setValue(width);
        };
        bind(read, write);
        report({frame, box});
    }

    // Keys that are present only while the group is checked. The presence of the first key sets the check
    // box.
    void bindGroup(QGroupBox* group, const std::vector<std::pair<const char*, QWidget*>>& keys)
    {
        // The lambdas run after this call has returned, so they hold their own copy of the list;
        // the caller's is a temporary.
        const auto read = [=](ParamList& params) {
            // Writing nothing is what marks the group as off, so no default values may be added
            // here.
            if (!group->isChecked())
                return;
            for (const auto& [key, widget] : keys)
                params[key] = mainProperty(widget).read(widget);
        };
        const auto write = [=](const ParamList& params) {
            group->setChecked(params.find(keys.front().first));
            // A key that is absent leaves its widget as it was, so a partial set of shadow keys
            // changes just the widgets it names.
            for (const auto& [key, widget] : keys)
                if (const QVariant* const value = params.find(key))
                    setMainValue(widget, *value);
        };
        bind(read, write);
        report({group});
        // The members are reported besides the group, so that editing one counts as a change too.
        for (const auto& key : keys)
            report({key.second});
    }
};

}  // namespace

QWidget* createBorderPanel()
{
    return new DlgConvertBorder;
}
