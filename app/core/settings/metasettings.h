// Copies the stored options to the metadata code, which runs on threads that must not use the settings store.
#pragma once

class QSettings;

void loadMetaOptions(const QSettings& store);
