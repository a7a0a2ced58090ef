/*
 * Ties the widgets of a settings panel to the keys of a ParamList. Each bind() stores a function
 * that reads a widget into the list and one that writes it back, and getParams() and setParams()
 * run these in the order of binding. The overload that takes the two functions themselves reports
 * no changes, so its caller has to arrange for settingsChanged(). pair() keeps a slider and a spin
 * box in step, and event() adapts the combo boxes before the panel is first shown.
 */
#include "app/panels/actions/boundpanel.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QCoreApplication>
#include <QDoubleSpinBox>
#include <QEvent>
#include <QIcon>
#include <QLabel>
#include <QSlider>
#include <QSpinBox>
#include <QToolButton>

#include "app/panels/widgets/combolabel.h"
#include "app/panels/widgets/widgetvalue.h"

namespace {

const int stepsPerUnit = 100;  // for sliders that represent real numbers

}  // namespace

ParamList BoundPanel::getParams() const
{
    ParamList params;
    for (const Binding& binding : m_bindings)
        binding.read(params);
    return params;
}

void BoundPanel::setParams(const ParamList& params)
{
    for (const Binding& binding : m_bindings)
        binding.write(params);
}

void BoundPanel::bind(const char* key, QWidget* widget)
{
    const QMetaProperty property = mainProperty(widget);
    Q_ASSERT(property.isValid());
    // Captures the key as a pointer, so the text must live as long as the panel, as a literal
    // does.
    const auto read = [=](ParamList& params) { params[key] = property.read(widget); };
    const auto write = [=](const ParamList& params) { setMainValue(widget, params[key]); };
    bind(read, write);
    report({widget});
}

void BoundPanel::bindOptional(const char* key, QWidget* widget)
{
    bind(key, widget);
    // The binding just added is the last one. Its write function is copied into the new one before
    // being replaced; if the key is missing, the widget keeps its value.
    Write& write = m_bindings.back().write;
    write = [key, always = write](const ParamList& params) {
        if (params.find(key))
            always(params);
    };
}

void BoundPanel::bind(const char* key, const std::vector<QAbstractButton*>& buttons, QAbstractButton* other)
{
    // The list must not be empty, since the last button serves as the fallback.
    const int last = int(buttons.size()) - 1;
    const auto read = [=](ParamList& params) {
        int number = 0;
        // Stops at the last button without testing it: of three buttons, the second gives 1, and
        // none checked gives 2.
        while (number < last && !buttons[number]->isChecked())
            ++number;
        params[key] = number;
    };
    const auto write = [=](const ParamList& params) {
        // With three buttons, 0 to 2 check the button of that number. 3 or -1 checks the other
        // button if there is one, or else the last.
        const int number = params[key].toInt();
        (number >= 0 && number <= last ? buttons[number] : other ? other : buttons[last])->setChecked(true);
    };
    bind(read, write);
    reportSwitch(buttons);
}

void BoundPanel::bind(const char* key, QAbstractButton* yes, QAbstractButton* no)
{
    // Writing only ever checks a button, so the two must be exclusive for the opposite one to go
    // off.
    bind([=](ParamList& params) { params[key] = yes->isChecked(); },
         [=](const ParamList& params) { (params[key].toBool() ? yes : no)->setChecked(true); });
    reportSwitch({yes, no});
}

void BoundPanel::bind(const Read& read, const Write& write)
{
    m_bindings.push_back({read, write});
}

void BoundPanel::report(const std::vector<QWidget*>& widgets)
{
    // The notify signal is known only at run time, hence the connection by QMetaMethod. Each
    // widget's main property needs such a signal.
    for (QWidget* const widget : widgets)
        connect(widget, mainProperty(widget).notifySignal(), this,
                QMetaMethod::fromSignal(&DlgConvertPanel::settingsChanged));
}

// Switching toggles two buttons. Emit only once, for the one that becomes checked.
void BoundPanel::reportSwitch(const std::vector<QAbstractButton*>& buttons)
{
    for (const QAbstractButton* const button : buttons)
        connect(button, &QAbstractButton::toggled, this, [this](bool isOn) {
            if (isOn)
                emit settingsChanged();
        });
}

void BoundPanel::select(QComboBox* combo, const QVariant& number)
{
    setMainValue(combo, number);
}

void BoundPanel::pair(QSlider* slider, QSpinBox* box, QToolButton* reset, int neutral)
{
    // The two do not call each other forever, because setting an unchanged value emits nothing.
    // Their ranges should match, as a value clamped by one can be sent back to the other.
    connect(slider, &QSlider::valueChanged, box, &QSpinBox::setValue);
    connect(box, QOverload<int>::of(&QSpinBox::valueChanged), slider, &QSlider::setValue);
    if (reset)
        connect(reset, &QToolButton::clicked, box, [=] { box->setValue(neutral); });
    name(slider, box, reset);
}

void BoundPanel::pair(QSlider* slider, QDoubleSpinBox* box, QToolButton* reset, double neutral)
{
    // When the slider merely follows the box it must not write back: the box may have a wider range, or the
    // user may be typing in it.
    const auto positionOf = [=](double value) {
        // 0.4 becomes position 40. On a slider that ends at 100, 1.5 becomes 100 rather than 150.
        return qBound(slider->minimum(), qRound(value * stepsPerUnit), slider->maximum());
    };
    connect(slider, &QSlider::valueChanged, box, [=](int position) {
        // If 1.5 is typed and the slider moves to its end at 100, that is also the position of
        // 1.5, so the box keeps its value. Dragging on to 40 differs and sets 0.4.
        if (positionOf(box->value()) != position)
            box->setValue(double(position) / stepsPerUnit);
    });
    connect(box, QOverload<double>::of(&QDoubleSpinBox::valueChanged), slider,
            [=](double value) { slider->setValue(positionOf(value)); });
    if (reset)
        connect(reset, &QToolButton::clicked, box, [=] { box->setValue(neutral); });
    name(slider, box, reset);
}

bool BoundPanel::event(QEvent* event)
{
    if (event->type() == QEvent::Polish) {  // once, before it is first shown
        fitIntoList();
        for (QComboBox* const combo : findChildren<QComboBox*>()) {
            if (!combo->accessibleName().isEmpty())
                labelForScreenReaders(combo, combo);
        }
    }
    return DlgConvertPanel::event(event);
}

// The panels sit in a scrolling list, and long combo box entries must not make it wider than its window.
void BoundPanel::fitIntoList()
{
    const int shortestText = 12;
    for (QComboBox* const combo : findChildren<QComboBox*>()) {
        const int whole = combo->minimumSizeHint().width(),
                  least = shortestText * combo->fontMetrics().averageCharWidth();
        // With characters 8 pixels wide, least is 96 and the limit 144: a box that needs 130 keeps
        // 130, while one that needs 300 may shrink to 96.
        combo->setMinimumWidth(whole < least * 3 / 2 ? whole : least);  // short entries stay whole
    }
}

void BoundPanel::name(QSlider* slider, const QAbstractSpinBox* box, QToolButton* reset)
{
    if (reset) {
        reset->setIcon(QIcon(":/pexolt/Resources/cmd_reset.svg"));
        reset->setToolTip(QCoreApplication::translate("Convert", "Reset"));
        reset->setAccessibleName(reset->toolTip());
    }
    // Searched only once, so the label must already be in the panel with the box as its buddy when
    // pair() is called. The slider takes over its text without the mnemonic mark: "&Width" becomes
    // "Width".
    for (const QLabel* const label : findChildren<QLabel*>()) {
        if (label->buddy() == box)
            slider->setAccessibleName(label->text().remove('&'));
    }
}
