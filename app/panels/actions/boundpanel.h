// The base of the actions' settings panels. A panel is a form plus one bind() call for each parameter:
//
//     ui.setupUi(this);
//     pair(ui.hsValue, ui.sbValue, ui.tbReset);
//     bind("value", ui.sbValue);
//
// Values are stored only in the widgets. Ranges and defaults are set in the form.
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
    // In the order of the bind() calls, which is also the order of the attributes in scripts.
    ParamList getParams() const override;
    // Also accepts strings, as read from scripts. Missing or invalid values become 0, false or empty.
    void setParams(const ParamList& params) override;

protected:
    // Binds the widget's main value: a number, a checked state, a text, a colour or a combo box index.
    void bind(const char* key, QWidget* widget);
    // Like bind(), but a missing key leaves the widget unchanged.
    void bindOptional(const char* key, QWidget* widget);
    // Binds the index of the checked button. An index out of range selects `other`, or else the last button.
    void bind(const char* key, const std::vector<QAbstractButton*>& buttons,
              QAbstractButton* other = nullptr);
    void bind(const char* key, QAbstractButton* yes, QAbstractButton* no);
    // Custom bindings, e.g. for keys that depend on each other. Pass their widgets to report(), so that
    // changes emit settingsChanged.
    typedef std::function<void(ParamList&)> Read;
    typedef std::function<void(const ParamList&)> Write;
    void bind(const Read& read, const Write& write);
    void report(const std::vector<QWidget*>& widgets);
    // Selects the entry with this index, or the first if there is none: an empty combo box looks broken.
    static void select(QComboBox* combo, const QVariant& number);

    // Keeps a slider and a spin box in sync; the optional button resets them to `neutral`. Bind the box.
    void pair(QSlider* slider, QSpinBox* box, QToolButton* reset, int neutral = 0);
    void pair(QSlider* slider, QDoubleSpinBox* box, QToolButton* reset, double neutral = 0);

private:
    struct Binding {
        Read read;
        Write write;
    };

    bool event(QEvent* event) override;
    void fitIntoList();
    void reportSwitch(const std::vector<QAbstractButton*>& buttons);
    void name(QSlider* slider, const QAbstractSpinBox* box, QToolButton* reset);

    std::vector<Binding> m_bindings;
};
