// Finds and opens the settings store.
#pragma once

#include <QSettings>
#include <QStringList>
#include <memory>

struct SettingsStore {
    std::unique_ptr<QSettings> settings;
    int kind;  // GeneralSettings::IniType
    bool isTest = false;
};

// The first that applies of: the file after the argument "-ini"; with "-testnew" a store for tests in the
// program's folder; a file in the program's folder; the store of the viewer from the same maker; the user's
// own.
SettingsStore openSettingsStore(const QStringList& arguments, const QString& programFolder);
