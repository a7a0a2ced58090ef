/*
 * Reuses the translated placeholder as the accessible name, so the two agree.
 */
#include "app/panels/widgets/searchlineedit.h"

SearchLineEdit::SearchLineEdit(QWidget* parent) : QLineEdit(parent)
{
    setClearButtonEnabled(true);
    setPlaceholderText(tr("Quick search"));
    setAccessibleName(placeholderText());
}
