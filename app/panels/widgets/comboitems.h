// The entries of editable combo boxes. Texts are compared exactly.
#pragma once

#include <QStringList>

class QComboBox;

void selectOrInsert(QComboBox* box, const QString& text, int insertAt);

// All entries, plus the typed text at insertAt unless it is empty or already an entry.
QStringList itemsWithEditText(const QComboBox* box, int insertAt);
