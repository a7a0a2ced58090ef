// Hands the stored options on to what reads metadata, which works on threads that may not use the store.
#pragma once

class QSettings;

void loadMetaOptions(const QSettings& store);
