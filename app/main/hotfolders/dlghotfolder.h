// The dialog with the list of hot folders.
#pragma once

#include <QDialog>
#include <memory>

#include "app/main/hotfolders/hotfoldersettings.h"

namespace Ui {
class DlgHotFolder;
}

// Returns true if the user accepts. The list is then stored, and takes effect with HotFolders::start().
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
