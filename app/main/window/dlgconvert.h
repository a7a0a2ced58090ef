// The main window. The implementation is split by topic: dlgconvert.cpp (the window as a whole and the
// actions), and dlgconvertinput, -run, -status, -scripts, -settings and -about.
#pragma once

#include <QElapsedTimer>
#include <QTimer>
#include <QWidget>
#include <memory>
#include <optional>

#include "app/convert/actions/registry.h"
#include "app/convert/convertthread.h"
#include "app/output/delivery.h"
#include "app/scripts/scriptfile.h"

class HandOver;
class HotFolders;
class ItemModel;
class QCheckBox;
class TargetChooser;

namespace Ui {
class DlgConvertClass;
}

class DlgConvert : public QWidget {
    Q_OBJECT

public:
    enum Page { InputPage, ActionsPage, OutputPage, StatusPage, SettingsPage, AboutPage };

    explicit DlgConvert(QWidget* parent);
    ~DlgConvert() override;

    const Ui::DlgConvertClass& form() const { return *ui; }

    void create(const QString& scriptPath);  // once, before the window is shown
    void saveSettings() const;
    // Returns false during a run: the run is stopped, and rejected() is emitted when it has ended. On a
    // second request the user may abandon the run, which then keeps running after the window has closed.
    bool requestClose();

    void argMessage(const QStringList& arguments);
    void loadScript(const QString& path);
    void convert(const QStringList& files);
    bool isRunning() const { return m_run.has_value(); }

signals:
    void rejected();
    void runEnded();
    void titleChangeRequest(const QString& title);
    void browseRequested(const QString& folder);

private:
    // The state of a run, from the first question before it to the last line of its log. Dialogs in between
    // run the event loop, so other requests can arrive; they have to wait.
    struct Run {
        bool isFromList = false;  // not from a hot folder
        bool waitsForList = false, isStopped = false, closesWindow = false, isLeftBehind = false;
        bool isHandingOver = false;
        int files = 0, errors = 0;
        QStringList outputs;
        std::shared_ptr<HandOver> handOver;  // for targets other than a folder
        QElapsedTimer time;
    };

    // A check box whose state is saved in the settings.
    struct OptionBox {
        QCheckBox* box;
        const char* key;
        bool fallback;
        const char* scriptName = nullptr;  // set if scripts store it too
    };

    void setupActions();
    void setupPreview();
    void setupOutput();
    void fillFormatCombo();
    void onAdd();
    void onMenuAction(QAction* entry);
    void onItemCountChanged();
    void onTabIndexChanged();
    void warn(const QString& title, const QString& text);

    void setupInput();
    ItemModel* inputModel() const;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    bool acceptDrop(QDropEvent* event) const;
    void updateListCount();
    void onFilter(const QString& text);
    void onDelFilter();
    void onDelUnfilter();
    void onHotFolders();
    void onHotFoldersRequested();

    void setupRun();
    void onConvert();
    bool beginRun(bool isFromList);
    bool confirmRun();
    ConvertJob makeJob(const QStringList& files) const;
    bool mayReplaceOutputs(const ConvertJob& job) const;
    void onAddingFinished();
    void startJob(const QStringList& files);
    bool prepareHandOver(ConvertJob& job);
    void startWorker(bool isConcurrent);
    void onStop();
    void offerToLeaveRun();
    void onThreadOverwrite(const QString& path);
    void onThreadFinished();
    Delivery handOver(const ConvertThread::Counts& counts);
    void endRun();
    void showRunning(bool isRunning);
    void showEstimates(bool areShown);

    void setupStatus();
    void log(const QString& text);
    void flushLog();
    void showErrors(int count);
    void showFilesDone(int count);
    void onThreadStarted();
    void onThreadLoad(int index, const QString& path);
    void onThreadLoaded(int index, const QString& path, const ConvertThread::MapInfo& info, int error);
    void onThreadSaved(int index, const QString& path, const ConvertThread::MapInfo& info, int error);
    void onThreadInfo(int index, const QString& path, const QString& text);
    void onUploaded(const QString& path);
    void onThreadProgress(int percent, int filesLeft, int millisecondsLeft);
    QString summary(const ConvertThread::Counts& counts) const;
    void onLogContextMenu(const QPoint& point);
    void exportLog();
    static QString getErrorString(int code);

    void setupScripts();
    void restoreScriptList(const QStringList& entries, int current);
    void loadLastScript();
    void onLoadScript();
    void onSaveScript();
    void onRemoveScript();
    void onExport();
    void onScriptChanged(int index);
    std::optional<Script> applyScript(const QString& path);
    void listScript(const QString& path);
    Script currentScript() const;
    NamedParams currentActions() const;
    void importActions(const Script& script);
    void importWriteSettings(const Script& script);

    void setupSettings();
    std::vector<OptionBox> optionBoxes() const;
    QSize firstSize() const;
    void loadDefaults();
    void saveDefaults() const;
    void onExtraSettingsChanged();
    void onContextConvert(bool isWanted);
    void onLoadSettings();
    void onLanguageChanged();

    void setupAbout();
    void onAnchorClicked(const QUrl& url);
    void onFacebookLink();
    void onTwitterLink();
    void checkForUpdates();
    void onUpdaterChecked(const QString& version);

    const std::unique_ptr<Ui::DlgConvertClass> ui;
    const ActionRegistry m_actions;
    TVKSaveSettings m_save;  // the window's save options; every job gets a copy
    HotFolders* const m_hotFolders;
    TargetChooser* m_targets = nullptr;
    QString m_scriptFolder, m_inputFolder;
    bool m_isTitleFinished = false;

    std::optional<Run> m_run;
    std::unique_ptr<ConvertThread> m_worker;  // current or last run; destroyed before the actions it uses
    QStringList m_unshownLog;
    QTimer m_logTimer;
};
