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
    // The numbers are stored, and are those of the pages.
    enum Kind { Folder, Email, Zip, Ftp, PhotoAlbum, PhotoSharing };

    // What keeps a run from starting.
    struct MissingField {
        QWidget* widget;
        QString title, text;
    };

    TargetChooser(const Ui::DlgConvertClass& form, QWidget* window);

    Kind kind() const;
    bool choose(int kind);         // false for one that is not offered; a folder is chosen then
    QString outputFolder() const;  // of the kind Folder; empty for beside the sources
    std::optional<MissingField> missingField() const;
    // Null for a folder. A relative name of an archive begins in the folder of the first input.
    std::unique_ptr<OutputTarget> createTarget(const QString& firstInput, bool mayReplace) const;

    void load(const SettingsHelper& group);
    void save(SettingsHelper& group) const;
    void exportTo(ParamList& output) const;
    bool importFrom(const ParamList& output);  // answers as choose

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
