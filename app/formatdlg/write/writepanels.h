// The option panels of the output formats.
#pragma once

#include "app/core/settings/savesettings.h"
#include "app/formatdlg/optionpanel.h"

class QAbstractButton;
class QSlider;
class QSpinBox;

class DlgWriteSettingsPanel : public OptionPanel<TVKSaveSettings> {
    Q_OBJECT

signals:
    void settingsChanged();

protected:
    void report(const std::vector<QWidget*>& widgets);  // their changes emit settingsChanged
    static void pair(QSlider* slider, QSpinBox* box);   // keeps the two in sync; bind the box
    // Enables the widgets only while the button is checked (With) or unchecked (Without).
    static void enableWith(QAbstractButton* button, const std::vector<QWidget*>& widgets);
    static void enableWithout(QAbstractButton* button, const std::vector<QWidget*>& widgets);
};

DlgWriteSettingsPanel* createJpegPanel();
DlgWriteSettingsPanel* createPngPanel();
DlgWriteSettingsPanel* createTiffPanel();
DlgWriteSettingsPanel* createBmpPanel();
DlgWriteSettingsPanel* createGifPanel();
DlgWriteSettingsPanel* createWebpPanel();
DlgWriteSettingsPanel* createJpegXrPanel();
DlgWriteSettingsPanel* createJp2kPanel();
DlgWriteSettingsPanel* createHeicPanel();
DlgWriteSettingsPanel* createJpegXlPanel();
DlgWriteSettingsPanel* createAvifPanel();
DlgWriteSettingsPanel* createPcxPanel();
DlgWriteSettingsPanel* createPdfPanel();
DlgWriteSettingsPanel* createTgaPanel();
