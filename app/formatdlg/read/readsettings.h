// The read options of one format, or of all formats as tabs.
#pragma once

#include <memory>

#include "app/formatdlg/optiondialog.h"
#include "app/formatdlg/read/readpanels.h"

namespace Ui {
class ReadSettingsWidget;
}

class ReadSettingsWidget : public DlgReadSettingsPanel {
public:
    explicit ReadSettingsWidget(QWidget* parent = nullptr);
    ~ReadSettingsWidget() override;

    void build(int format);  // call once; -1 for all formats

private:
    const std::unique_ptr<Ui::ReadSettingsWidget> ui;
};

class DlgReadSettings : public OptionDialog {
public:
    DlgReadSettings(int format, QWidget* parent);

    void showDialog(TVKLoadSettings& record) { edit(*m_panel, record); }

private:
    DlgReadSettings(int format, ReadSettingsWidget* panel, QWidget* parent);

    ReadSettingsWidget* const m_panel;
};
