// The option panels for reading particular formats.
#pragma once

#include "app/core/settings/loadsettings.h"
#include "app/formatdlg/optionpanel.h"

typedef OptionPanel<TVKLoadSettings> DlgReadSettingsPanel;

DlgReadSettingsPanel* createReadCameraRawPanel();
DlgReadSettingsPanel* createReadPdfPanel();
DlgReadSettingsPanel* createReadOpenExrPanel();
DlgReadSettingsPanel* createReadHdriPanel();
DlgReadSettingsPanel* createReadPsdPanel();
DlgReadSettingsPanel* createReadRawPanel();  // samples without a header
DlgReadSettingsPanel* createReadPcdPanel();
DlgReadSettingsPanel* createReadFitsPanel();
