// The settings of all formats in one place: which are offered for saving, how they are read and written.
#pragma once

#include <memory>

#include "app/formatdlg/settingspanel.h"

namespace Ui {
class DlgSettingsFormat;
}

// Runs the page in a dialog, on the process-wide options. True when it has stored them, which it does however
// the dialog is closed: there is no Cancel.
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
