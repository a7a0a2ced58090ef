/*
 * Selects a text in a combo box, adding it if necessary, and reads the entries back.
 */
#include "app/panels/widgets/comboitems.h"

#include <QComboBox>

void selectOrInsert(QComboBox* box, const QString& text, int insertAt)
{
    if (box->findText(text) < 0)
        box->insertItem(insertAt, text);
    // Searches again, because the new entry is not at insertAt if that was beyond the end.
    box->setCurrentIndex(box->findText(text));
    box->setEditText(text);  // replaces typed text even if the index did not change
}

QStringList itemsWithEditText(const QComboBox* box, int insertAt)
{
    QStringList items;
    for (int i = 0; i < box->count(); ++i)
        items += box->itemText(i);
    if (!box->currentText().isEmpty() && !items.contains(box->currentText()))
        items.insert(insertAt, box->currentText());
    return items;
}
