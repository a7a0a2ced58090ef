// The dialog with the list of hot folders.
#pragma once

#include <QDialog>
#include <memory>

#include "app/main/hotfolders/hotfoldersettings.h"

namespace Ui {
class DlgHotFolder;
}

// True when the user accepts: the list is then stored, and HotFolders::start() makes it count.
bool editHotFolders(QWidget* parent);

class DlgHotFolder : public QDialog {
    Q_OBJECT

public:
    DlgHotFolder(const HotFolderSettings& settings, QWidget* parent);
    ~DlgHotFolder() override;

    HotFolderSettings settings() const;

private:
    void addRow(const HotFolder& folder);
    void onAddFolder();
    void onRemove();
    void onSelectionChanged();

    const std::unique_ptr<Ui::DlgHotFolder> m_ui;
};
