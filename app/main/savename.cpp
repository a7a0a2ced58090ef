/*
 * Completes the name that a save dialog returned, and asks before an existing file is replaced.
 */
#include "app/main/savename.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QMessageBox>

QString withSuffix(QWidget* parent, const QString& path, const QString& suffix)
{
    if (path.isEmpty() || path.endsWith(suffix))
        return path;
    const QString whole = path + suffix;
    // Anything but Yes, such as closing the box, counts as declining and gives an empty path.
    if (QFileInfo::exists(whole) &&
        QMessageBox::question(parent, QCoreApplication::translate("DlgConvert", "Overwrite"),
                              QCoreApplication::translate(
                                  "DlgConvert", "Output file exists already, do you want to overwrite it?"),
                              QMessageBox::Yes | QMessageBox::No, QMessageBox::No) != QMessageBox::Yes)
        return {};
    return whole;
}
