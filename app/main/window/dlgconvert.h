// The main window. The implementation is split by topic: dlgconvert.cpp (the window as a whole and the
// actions), and dlgconvertinput, -run, -scripts, -settings and -about. OutputForm and StatusForm have the
// widgets of these pages to themselves, and Closing decides when it closes.
#pragma once

#include <QTimer>
#include <QWidget>
#include <memory>
#include <optional>

#include "app/panels/widgets/decimaldot.h"
#include "app/panels/widgets/wheelguard.h"
#include "app/run/runqueue.h"

class Closing;
class HotFolders;
class ItemModel;
class LeftQuestions;
class OutputForm;
class QCheckBox;
class SetupWatch;
class StatusForm;
class UnseenErrors;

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
    // Asks nobody. Returns false during a run: it is stopped, and rejected() is emitted when it has ended.
    bool requestClose() const;
    // For a click of the user. Returns false during a run, and while new files wait for one: a question has
    // opened, and the work goes on. Once a run is being stopped, the user may abandon it, and it keeps
    // running after the window has closed.
    bool mayClose() const;

    void argMessage(const QStringList& arguments);
    void loadScript(const QString& path);
    bool isRunning() const { return m_queue->isRunning(); }
    bool endPreview();  // before the program exits; false if an action still runs after a moment

signals:
    void rejected();
    void filesChanged(const QStringList& files);  // or removed, by a run
    void titleChangeRequest(const QString& title);
    void browseRequested(const QString& folder);

private:
    // A check box of the settings page.
    struct OptionBox {
        QCheckBox* box;
        const char* key;
        bool fallback;
    };

    void setupActions();
    void setupPreview();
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
    QStringList takeNewFiles();

    void setupRun();
    RunSettings currentSettings() const;  // as they are being typed
    RunSettings hotFolderSettings() const;
    void sayWhoseSettings();  // once, if the hot folders don't use those of this window
    void showSettings(const RunSettings& settings);
    void onConvert();
    bool confirmRun(const RunSettings& settings);
    void onRunBegan(BatchRun* run);
    void onRunEnded(const BatchRun* run);
    void removeConverted(const QStringList& files);
    void onStop();
    void holdClose();
    void showOutcome(const RunSettings& settings, const BatchRun::Result& result);
    void onThreadOverwrite(const QString& path);
    void onThreadProgress(const BatchRun::Progress& progress);
    void showRunning();
    void exportLog();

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

    WheelGuard m_wheelGuard;
    DecimalDot m_decimalDot;
    const std::unique_ptr<Ui::DlgConvertClass> ui;
    const ActionRegistry m_actions;
    HotFolders* const m_hotFolders;
    OutputForm* m_output = nullptr;
    StatusForm* m_status = nullptr;
    std::unique_ptr<UnseenErrors> m_errors;
    std::unique_ptr<RunQueue> m_queue;  // its runs use the actions
    QString m_scriptFolder, m_inputFolder;
    std::unique_ptr<SetupWatch> m_setup;
    std::unique_ptr<Closing> m_closing;
    std::unique_ptr<LeftQuestions> m_leftQuestions;
    QTimer m_closeHold;                                           // while it runs, "Close" can't be pressed
    bool m_isTitleFinished = false, m_saysWhoseSettings = false;  // the log does
};
