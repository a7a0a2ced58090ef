// Initialises the program-wide services in order, and shuts them down in reverse: settings, picture library,
// language, metadata.
//
//     Startup::nameProgram();
//     QApplication application(argc, argv);
//     const Startup startup(application.arguments());
//     ...                                    // windows, and the event loop
//
// Create everything that owns threads (windows, file lists) after this object, so that it is destroyed first:
// those threads use these services.
#pragma once

#include <QObject>
#include <QStringList>
#include <memory>

class ChangedSettings;
class QSettings;

class Startup {
public:
    static void nameProgram();  // before the application object is made

    explicit Startup(const QStringList& arguments);  // the program's path is the first
    ~Startup();                                      // writes the settings
    Startup(const Startup&) = delete;
    Startup& operator=(const Startup&) = delete;

    void saveSettings() const;  // for an exit that skips destructors

private:
    void startLibrary() const;
    void setLanguage(const QString& stored, bool isEnglishForced);
    bool translate(const QString& file);  // false when there is no such translation
    void loadSettings(QSettings& store) const;

    std::unique_ptr<ChangedSettings> m_settings;
    QObject m_translators;  // the parent of the translators
};
