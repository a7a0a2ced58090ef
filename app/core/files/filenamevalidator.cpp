/*
 * Refuses slashes and names longer than longestFileName, counted in encoded bytes, not characters.
 */
#include "app/core/files/filenamevalidator.h"

#include <QFile>

#include "app/meta/path.h"

QValidator::State FilenameValidator::validate(QString& input, int&) const
{
    return input.contains('/') || QFile::encodeName(input).size() > longestFileName ? Invalid : Acceptable;
}
