// The options of one output format, or of all of them as tabs.
#pragma once

#include <memory>

#include "app/core/settings/savesettings.h"
#include "app/formatdlg/optiondialog.h"
#include "app/formatdlg/optionpanel.h"

namespace Ui {
class WriteSettingsWidget;
}

class WriteSettingsWidget : public OptionPanel<TVKSaveSettings> {
public:
    explicit WriteSettingsWidget(QWidget* parent = nullptr);
    ~WriteSettingsWidget() override;

    void build(int format);  // call once; -1 for all formats

private:
    void buildTabs();
    void showKeepBoxes(int kinds);

    const std::unique_ptr<Ui::WriteSettingsWidget> ui;
};

class DlgWriteSettings : public OptionDialog {
public:
    DlgWriteSettings(int format, QWidget* parent);

    // True when the user accepts.
    bool showDialog(TVKSaveSettings& record);
    static bool show(int format, TVKSaveSettings& record, QWidget* parent);

private:
    DlgWriteSettings(int format, WriteSettingsWidget* panel, QWidget* parent);

    WriteSettingsWidget* const m_panel;
    const bool m_hasAllFormats;
};
