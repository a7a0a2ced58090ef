// Converts old text scripts to lists of current actions.
#pragma once

#include "app/scripts/scriptfile.h"

// Returns nothing if no line of the file has an equivalent action.
std::optional<Script> importLegacyScript(const QString& path);
