// The base of all format option panels. A panel is a form plus one bind() call for each member of the
// settings record that it shows:
//
//     ui.setupUi(this);
//     bind(&TVKSaveSettings::PNGFilter, ui.cbPngFilter);
//
// Value ranges are set in the form, whose widgets enforce them whatever the record holds.
#pragma once

#include <QAbstractButton>
#include <QWidget>
#include <functional>
#include <vector>

#include "app/panels/widgets/widgetvalue.h"

template <class Record>
class OptionPanel : public QWidget {
public:
    explicit OptionPanel(QWidget* parent = nullptr) : QWidget(parent) {}

    void set(const Record& record)
    {
        for (const Binding& binding : m_bindings)
            binding.show(record);
    }
    // Changes only the members bound by this panel.
    void get(Record& record) const
    {
        for (const Binding& binding : m_bindings)
            binding.take(record);
    }

protected:
    typedef std::function<void(const Record&)> Show;
    typedef std::function<void(Record&)> Take;

    void bind(const Show& show, const Take& take) { m_bindings.push_back({show, take}); }

    template <class Value>
    void bind(Value Record::*member, QWidget* widget)
    {
        bind([=](const Record& record) { setMainValue(widget, record.*member); },
             [=](Record& record) { record.*member = mainProperty(widget).read(widget).value<Value>(); });
    }

    // The member holds the index of the checked button; an index out of range selects "otherwise".
    void bind(int Record::*member, const std::vector<QAbstractButton*>& buttons, int otherwise)
    {
        const int count = int(buttons.size());
        const auto show = [=](const Record& record) {
            const int number = record.*member;
            buttons[size_t(number >= 0 && number < count ? number : otherwise)]->setChecked(true);
        };
        const auto take = [=](Record& record) {
            record.*member = otherwise;
            for (int number = 0; number < count; ++number) {
                if (buttons[size_t(number)]->isChecked())
                    record.*member = number;
            }
        };
        bind(show, take);
    }

    void bind(OptionPanel* part)
    {
        bind([=](const Record& record) { part->set(record); }, [=](Record& record) { part->get(record); });
    }

private:
    struct Binding {
        Show show;
        Take take;
    };
    std::vector<Binding> m_bindings;
};
