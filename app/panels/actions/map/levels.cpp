// The Levels panel. It holds four sets of levels and shows the one selected in the combo box.
#include "app/convert/actions/map/levelparams.h"
#include "app/panels/actions/boundpanel.h"
#include "ui_levels.h"

namespace {

// The spin boxes are the centre: dragging a handle sets a box, and the box then updates the
// current set and puts the handle in place. Changing the type loads another set into the same
// boxes, so m_sets keeps the values that aren't on view.
class DlgConvertLevels : public BoundPanel {
public:
    DlgConvertLevels()
    {
        m_ui.setupUi(this);
        setupHistogram();
        m_ui.wOutSlider->setHasGamma(false);
        link(m_ui.sbLow, &ChannelLevels::inLow, m_ui.wSlider, &LevelSlider::lowLevelChanged,
             &LevelSlider::setLowLevel);
        link(m_ui.sbHigh, &ChannelLevels::inHigh, m_ui.wSlider, &LevelSlider::highLevelChanged,
             &LevelSlider::setHighLevel);
        link(m_ui.sbGamma, &ChannelLevels::gamma, m_ui.wSlider, &LevelSlider::gammaChanged,
             &LevelSlider::setGamma);
        link(m_ui.sbLowOut, &ChannelLevels::outLow, m_ui.wOutSlider, &LevelSlider::lowLevelChanged,
             &LevelSlider::setLowLevel);
        link(m_ui.sbHighOut, &ChannelLevels::outHigh, m_ui.wOutSlider, &LevelSlider::highLevelChanged,
             &LevelSlider::setHighLevel);
        connect(m_ui.cbType, QOverload<int>::of(&QComboBox::currentIndexChanged), this,
                &DlgConvertLevels::onTypeChanged);

        const auto read = [this](ParamList& params) {
            // All sets are written, not just the one on view.
            writeLevels(m_sets, params);
            params["mode"] = m_ui.cbType->currentIndex();
        };
        const auto write = [this](const ParamList& params) {
            select(m_ui.cbType, params["mode"]);
            m_sets = readLevels(params);
            // Called directly, because selecting the index that is already current emits no signal
            // and the new sets would not be shown. If select() does change the index, that call
            // still works on the old sets, which are then replaced.
            onTypeChanged(m_ui.cbType->currentIndex());
        };
        bind(read, write);
        report({m_ui.cbType});
    }

private:
    // The combo box indexes are MyHistogram::Style values.
    void setupHistogram()
    {
        MyHistogram* const histogram = m_ui.wHistogram;
        histogram->isMovable = histogram->keepsRatio = false;
        histogram->setSpacing(0, 4);
        histogram->setStyle(MyHistogram::Luminance);
        histogram->setBackgroundColor(Qt::white);
        histogram->hide();
        // onTypeChanged() sets the style in turn. The circle ends there, since a combo box emits
        // nothing when its index stays the same.
        connect(histogram, &MyHistogram::styleChanged, m_ui.cbType, &QComboBox::setCurrentIndex);
    }

    // Keeps a spin box, a slider handle and a field of the current set in sync.
    template <class Box, class Number>
    void link(Box* box, Number ChannelLevels::*field, LevelSlider* slider,
              void (LevelSlider::*dragged)(Number), void (LevelSlider::*place)(Number))
    {
        // The box limits and rounds the dragged value. Its own signal then places the handle at
        // the result, so both show the same number.
        connect(slider, dragged, box, &Box::setValue);
        connect(box, QOverload<Number>::of(&Box::valueChanged), this, [=](Number value) {
            m_sets[m_shown].*field = value;
            (slider->*place)(value);
        });
        report({box});
    }

    void onTypeChanged(int type)
    {
        m_ui.wHistogram->setStyle(type);
        // Red gives set 1, and the next two styles give 2 and 3; anything before Red gives 0. It
        // must be set before the boxes are filled, because their signals write to m_sets[m_shown]
        // and would otherwise overwrite the set shown before.
        m_shown = size_t(std::max(type - MyHistogram::Red + 1, 0));
        const QColor colours[] = {Qt::white, Qt::red, Qt::green, Qt::blue};
        m_ui.wSlider->setColor(colours[m_shown]);
        m_ui.wOutSlider->setColor(colours[m_shown]);

        // Read each value back, so that the set holds only what the boxes can show.
        const auto show = [](auto* box, auto& value) {
            box->setValue(value);
            // The signal alone isn't enough. If a box that ends at 255 already shows 255 and the
            // set holds 300, nothing is emitted, and only this line corrects the set.
            value = box->value();
        };
        ChannelLevels& set = m_sets[m_shown];
        show(m_ui.sbLow, set.inLow);
        show(m_ui.sbHigh, set.inHigh);
        show(m_ui.sbGamma, set.gamma);
        show(m_ui.sbLowOut, set.outLow);
        show(m_ui.sbHighOut, set.outHigh);
    }

    Ui::DlgConvertLevelsClass m_ui;
    LevelSets m_sets;
    // Index of the set on view, from 0 to 3; it also selects the slider colour.
    size_t m_shown = 0;
};

}  // namespace

QWidget* createLevelsPanel()
{
    return new DlgConvertLevels;
}
