// The settings page for all formats: which are offered for saving, and their read and write options.
#pragma once

#include <memory>

#include "app/formatdlg/settingspanel.h"

namespace Ui {
class DlgSettingsFormat;
}

// Shows the page in a dialog and edits the process-wide options. There is no Cancel: the options are stored
// however the dialog is closed, and the result is always true.
bool editFormatSettings(QWidget* parent);

class DlgSettingsFormat : public DlgSettingsPanel {
    Q_OBJECT

public:
    explicit DlgSettingsFormat(QWidget* parent = nullptr);
    ~DlgSettingsFormat() override;

    QString title() const override;
    QTabWidget* tabWidget() const override;
    void load() override;
    void save() override;

private:
    void onSelectAll();
    void onClearAll();
    void onSelectMost();
    void tick(const QStringList& formats, bool others);

    const std::unique_ptr<Ui::DlgSettingsFormat> ui;
};
