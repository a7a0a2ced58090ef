// Starts what the whole program needs, in order, and ends it in reverse: settings, picture library, language,
// metadata.
//
//     Startup::nameProgram();
//     QApplication application(argc, argv);
//     const Startup startup(application.arguments());
//     ...                                    // windows, and the event loop
//
// Everything that has threads (windows, lists of files) is created after this object and so ends before it:
// its threads use all of this.
#pragma once

#include <QObject>
#include <QStringList>

class QSettings;

class Startup {
public:
    static void nameProgram();  // before the application object is made

    explicit Startup(const QStringList& arguments);  // the program's path is the first
    ~Startup();                                      // writes the settings
    Startup(const Startup&) = delete;
    Startup& operator=(const Startup&) = delete;

    void saveSettings() const;  // for an end without destructors

private:
    void startLibrary() const;
    void setLanguage(const QString& stored, bool isEnglishForced);
    bool translate(const QString& file);  // false when there is no such translation
    void loadSettings(QSettings& store) const;

    QObject m_translators;  // they are its children
};
