// The field that narrows a list down.
#pragma once

#include <QLineEdit>

class SearchLineEdit : public QLineEdit {
    Q_OBJECT

public:
    explicit SearchLineEdit(QWidget* parent = nullptr);
};
