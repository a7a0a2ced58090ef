// All actions of the program.
#pragma once

#include <memory>
#include <vector>

#include "app/convert/actions/processbase.h"

typedef std::vector<std::unique_ptr<ProcessBase>> ActionRegistry;

// One object of each, sorted by translated name.
ActionRegistry createActions();
// Looks an action up by its script name; null if there is none.
const ProcessBase* findAction(const ActionRegistry& actions, const QString& scriptName);
