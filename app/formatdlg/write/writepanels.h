// The panels of the output formats' options.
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
    void report(const std::vector<QWidget*>& widgets);  // by settingsChanged
    static void pair(QSlider* slider, QSpinBox* box);   // which show one value; the box is what is bound
    // The widgets can be used while the button is on, or off.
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
