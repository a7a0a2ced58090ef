// The settings of a run: what happens to the pictures, how the outputs are named and written, and where they
// go. A plain value: the window shows it, presets and the settings file store it, and a run works on a copy.
#pragma once

#include <QCoreApplication>
#include <memory>
#include <optional>

#include "app/convert/actions/registry.h"
#include "app/convert/convertjob.h"
#include "app/scripts/scriptfile.h"

class OutputTarget;
class SettingsHelper;

struct RunSettings : ConvertOptions {
    Q_DECLARE_TR_FUNCTIONS(RunSettings)

public:
    enum Target { Folder, Email, Zip, Ftp, PhotoAlbum, PhotoSharing };  // stored in the settings
    static bool isOffered(int target);

    // Hot folders convert while nobody is there, and a question would stop them. So an existing file is left
    // alone where a run with somebody beside it would ask, and the output gets another name.
    enum Presence { Attended, Unattended };

    // What would make a run useless: a required field that is empty, an account that is not set up, or a
    // format that cannot be written here.
    struct Obstacle {
        enum Field { OutputFolder, Recipient, Archive, Site, Album, Account, Format } field;
        QString title, text;
    };
    std::optional<Obstacle> obstacle(Presence presence) const;

    ConvertJob job(const QStringList& files, Presence presence) const;
    // Null for a folder. A relative archive name is resolved against the folder of the first input.
    std::unique_ptr<OutputTarget> createTarget(const QString& firstInput, Presence presence) const;

    // Apart from the actions, what the preset does not mention or gives a senseless value stays as it is.
    void apply(const Script& preset, const ActionRegistry& registry);
    Script toPreset() const;

    // The settings group "Convert". The folder, the name and the recipient are the latest of histories that
    // the window keeps there.
    void readFrom(const SettingsHelper& group, const ActionRegistry& registry);
    void writeTo(SettingsHelper& group, bool withActions) const;
    static QStringList nameHistory(const SettingsHelper& group);

    int target = Folder;
    bool usesFolder = false;  // in place of the sources' folders
    QString folder, recipient, archive, ftpSite, photoAlbum, photoAccount;

    QString format;      // the short name; empty for each source's own
    ActionList actions;  // those with "active" = false are listed but not carried out

    bool usesCores = false;
    int coreCount = 0;  // 0 for all

    // After the run.
    bool opensFolder = false, opensBrowser = false, beeps = true, clearsList = false, closesProgram = false;

private:
    QString outputFolder() const;
    std::optional<Obstacle> targetObstacle(Presence presence) const;
    bool mayReplaceOutputs(Presence presence) const;
    bool applyTarget(const ParamList& output);
};
