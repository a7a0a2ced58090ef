// The entries of editable combo boxes. Texts are compared exactly.
#pragma once

#include <QStringList>

class QComboBox;

void selectOrInsert(QComboBox* box, const QString& text, int insertAt);

// All entries, and at that position the typed text when it is not empty and none of them.
QStringList itemsWithEditText(const QComboBox* box, int insertAt);
