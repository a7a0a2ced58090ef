// Old text scripts as lists of today's actions.
#pragma once

#include "app/main/scripts/scriptfile.h"

// Nothing when no line of the file has a counterpart.
std::optional<Script> importLegacyScript(const QString& path);
