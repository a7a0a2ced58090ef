/*
 * Gives settings pages tab selection that does nothing on a page without tabs, and a folder
 * prompt.
 */
#include "app/formatdlg/settingspanel.h"

#include <QFileDialog>
#include <QTabWidget>

#include "app/meta/path.h"

void DlgSettingsPanel::setCurrentTab(int index)
{
    if (QTabWidget* const tabs = tabWidget())
        tabs->setCurrentIndex(index);
}

int DlgSettingsPanel::currentTab() const
{
    const QTabWidget* const tabs = tabWidget();
    return tabs ? tabs->currentIndex() : -1;
}

bool DlgSettingsPanel::getFolder(QString& pathname)
{
    const QString chosen = QFileDialog::getExistingDirectory(this, {}, pathname);
    // An empty result means that the user cancelled, so pathname keeps its old value.
    if (chosen.isEmpty())
        return false;
    pathname = withSlash(chosen);
    return true;
}
