// Rejects invalid file names in input fields.
#pragma once

#include <QValidator>

class FilenameValidator : public QValidator {
    Q_OBJECT

public:
    using QValidator::QValidator;

    State validate(QString& input, int& pos) const override;
};
