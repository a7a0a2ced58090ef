#include "app/panels/widgets/decimaldot.h"

#include <QApplication>
#include <QDoubleSpinBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QValidator>

namespace {

// For what is pasted, dropped or composed. A dot that can't begin the decimals is left to the usual rules.
class DotValidator : public QValidator {
public:
    explicit DotValidator(QLineEdit* field)
        : QValidator(field), m_usual(*field->validator()), m_comma(field->locale().decimalPoint())
    {
    }

private:
    State validate(QString& text, int& cursor) const override
    {
        QString meant = QString(text).replace('.', m_comma);
        int place = cursor;
        const State state = m_usual.validate(meant, place);
        if (state == Invalid)
            return m_usual.validate(text, cursor);
        text = meant;
        cursor = place;
        return state;
    }
    void fixup(QString& text) const override { m_usual.fixup(text); }

    const QValidator& m_usual;
    const QChar m_comma;
};

}  // namespace

DecimalDot::DecimalDot()
{
    qApp->installEventFilter(this);
}

bool DecimalDot::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::Polish && event->type() != QEvent::KeyPress)
        return false;
    const auto* const box = qobject_cast<const QDoubleSpinBox*>(watched);
    if (!box || box->locale().decimalPoint() == '.')
        return false;
    if (event->type() == QEvent::Polish) {
        auto* const field = box->findChild<QLineEdit*>();
        field->setValidator(new DotValidator(field));
        return false;
    }
    const auto* const key = static_cast<const QKeyEvent*>(event);
    if (key->text() != ".")
        return false;
    // As a key it can be undone, and steps over a comma that is there already.
    QKeyEvent comma(QEvent::KeyPress, key->key(), key->modifiers(), box->locale().decimalPoint());
    QApplication::sendEvent(watched, &comma);
    return true;
}
