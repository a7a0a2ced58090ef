#include "app/core/files/filenamevalidator.h"

#include <QFile>

QValidator::State FilenameValidator::validate(QString& input, int&) const
{
    const int longestName = 255;  // bytes
    return input.contains('/') || QFile::encodeName(input).size() > longestName ? Invalid : Acceptable;
}
