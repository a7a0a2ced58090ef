// The main window's choice of where outputs go, with the page and the accounts of each target.
#pragma once

#include <QObject>
#include <memory>
#include <optional>

#include "app/core/paramlist.h"

class OutputTarget;
class SettingsHelper;
struct PicasaSettings;

namespace Ui {
class DlgConvertClass;
}

class TargetChooser : public QObject {
    Q_OBJECT

public:
    // The values are stored in the settings, and are also the page indices.
    enum Kind { Folder, Email, Zip, Ftp, PhotoAlbum, PhotoSharing };

    // A required field that is empty, and so prevents a run.
    struct MissingField {
        QWidget* widget;
        QString title, text;
    };

    TargetChooser(const Ui::DlgConvertClass& form, QWidget* window);

    Kind kind() const;
    bool choose(int kind);         // false if the kind is not offered; Folder is chosen then
    QString outputFolder() const;  // for the kind Folder; empty means the sources' folders
    std::optional<MissingField> missingField() const;
    // Null for a folder. A relative archive name is resolved against the folder of the first input.
    std::unique_ptr<OutputTarget> createTarget(const QString& firstInput, bool mayReplace) const;

    void load(const SettingsHelper& group);
    void save(SettingsHelper& group) const;
    void exportTo(ParamList& output) const;
    bool importFrom(const ParamList& output);  // returns the result of choose

private:
    void onOutputIndexChanged();
    void fetchMissingAlbums();
    void updateFolderOptions();
    void onZIPFile();
    void onFtpSettings();
    void fillFtpSites();
    void onPicasaSettings();
    void updatePicasaAlbum(const PicasaSettings& account);
    void onFlickrSettings();

    const Ui::DlgConvertClass* const ui;
    QWidget* const m_window;
    QString m_flickrAccount;
};
