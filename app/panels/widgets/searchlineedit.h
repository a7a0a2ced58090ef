// A line edit for filtering a list.
#pragma once

#include <QLineEdit>

class SearchLineEdit : public QLineEdit {
    Q_OBJECT

public:
    explicit SearchLineEdit(QWidget* parent = nullptr);
};
