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

// Opens the first of these that applies: the file named after "-ini"; with "-testnew", a test store in the
// program's folder; a file in the program's folder; the store of the same maker's viewer; the user's own.
SettingsStore openSettingsStore(const QStringList& arguments, const QString& programFolder);
