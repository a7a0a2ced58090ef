// What all settings panels share: a panel is a form, and a line for each key of its action.
//
//     ui.setupUi(this);
//     pair(ui.hsValue, ui.sbValue, ui.tbReset);
//     bind("value", ui.sbValue);
//
// The widgets are the only store of the values. Ranges and defaults stand in the form.
#pragma once

#include <functional>
#include <vector>

#include "app/convert/actions/dlgconvertpanel.h"

class QAbstractButton;
class QAbstractSpinBox;
class QComboBox;
class QDoubleSpinBox;
class QSlider;
class QSpinBox;
class QToolButton;

class BoundPanel : public DlgConvertPanel {
public:
    // In the order of the lines, which is also that of the attributes in scripts.
    ParamList getParams() const override;
    // Takes texts too, as scripts give them. What is missing or makes no sense becomes 0, false or empty.
    void setParams(const ParamList& params) override;

protected:
    // The widget's main value: a number, a tick, a text, a colour, the number of a combo box's entry.
    void bind(const char* key, QWidget* widget);
    // The same for a key that scripts may lack: the widget then stays as it is.
    void bindOptional(const char* key, QWidget* widget);
    // The number of the ticked button. Numbers without a button mean `other`, or the last one.
    void bind(const char* key, const std::vector<QAbstractButton*>& buttons,
              QAbstractButton* other = nullptr);
    void bind(const char* key, QAbstractButton* yes, QAbstractButton* no);
    // Keys that depend on each other. The widgets behind them are named to report().
    typedef std::function<void(ParamList&)> Read;
    typedef std::function<void(const ParamList&)> Write;
    void bind(const Read& read, const Write& write);
    void report(const std::vector<QWidget*>& widgets);
    // The entry of that number, or the first: a combo box without a choice would look broken.
    static void select(QComboBox* combo, const QVariant& number);

    // A slider and a box that show one value, and perhaps a button that makes it neutral. The box is what is
    // bound.
    void pair(QSlider* slider, QSpinBox* box, QToolButton* reset, int neutral = 0);
    void pair(QSlider* slider, QDoubleSpinBox* box, QToolButton* reset, double neutral = 0);

private:
    struct Binding {
        Read read;
        Write write;
    };

    bool event(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void fitIntoList();
    void reportSwitch(const std::vector<QAbstractButton*>& buttons);
    void name(QSlider* slider, const QAbstractSpinBox* box, QToolButton* reset);

    std::vector<Binding> m_bindings;
};
