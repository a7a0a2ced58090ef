/*
 * Gives a combo box an invisible buddy label and renews the label's accessible name whenever the
 * named widget is shown.
 */
#include "app/panels/widgets/combolabel.h"

#include <QAccessible>
#include <QComboBox>
#include <QEvent>
#include <QLabel>

namespace {

class UnseenLabel : public QLabel {
public:
    // The box must have its parent by now, since that becomes the label's owner.
    UnseenLabel(QComboBox* combo, QWidget* named) : QLabel(combo->parentWidget())
    {
        hide();
        setBuddy(combo);
        named->installEventFilter(this);
    }

private:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        // Read this late, the name may be set after the label is made.
        if (event->type() == QEvent::Show) {
            auto* const named = static_cast<QWidget*>(watched);
            setAccessibleName(named == buddy()
                                  ? named->accessibleName()
                                  : QAccessible::queryAccessibleInterface(named)->text(QAccessible::Name));
        }
        return false;
    }
};

}  // namespace

void labelForScreenReaders(QComboBox* combo, QWidget* named)
{
    new UnseenLabel(combo, named);
}
