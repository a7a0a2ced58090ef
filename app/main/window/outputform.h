// The main window's output page: it alone touches its widgets. What it shows goes in and out as RunSettings.
#pragma once

#include <QObject>
#include <utility>
#include <vector>

#include "app/run/runsettings.h"

class QCheckBox;
class SettingsHelper;
struct PicasaSettings;

namespace Ui {
class DlgConvertClass;
}

class OutputForm : public QObject {
    Q_OBJECT

public:
    OutputForm(const Ui::DlgConvertClass& form, QWidget* window);

    // The settings as they are being typed. What the page doesn't show keeps its value.
    void read(RunSettings& settings) const;
    void show(const RunSettings& settings);
    void showFormats();  // after the choice of offered formats has changed
    void focus(RunSettings::Obstacle::Field field) const;

    void refreshFtpSites();  // the choice stays

    // The folders, names and recipients that were used before.
    void loadHistories(const SettingsHelper& group);
    void saveHistories(SettingsHelper& group) const;

private:
    typedef std::pair<QCheckBox*, bool RunSettings::*> OptionBox;
    std::vector<OptionBox> optionBoxes() const;

    int target() const;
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
