// Keeps what no file can be called out of the fields where files are named.
#pragma once

#include <QValidator>

class FilenameValidator : public QValidator {
    Q_OBJECT

public:
    using QValidator::QValidator;

    State validate(QString& input, int& pos) const override;
};
