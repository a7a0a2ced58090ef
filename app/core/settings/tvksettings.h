// The process-wide options for reading and writing pictures.
#pragma once

#include "app/core/settings/loadsettings.h"
#include "app/core/settings/savesettings.h"
#include "app/core/singleton.h"

struct TVKSettings {
    TVKLoadSettings load;
    TVKSaveSettings save;
};
