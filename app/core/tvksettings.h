// The process-wide options for reading and writing pictures.
#pragma once

#include "loadsettings.h"
#include "savesettings.h"
#include "singleton.h"

struct TVKSettings {
    TVKLoadSettings load;
    TVKSaveSettings save;
};
