// Shows one input file before and after the actions, with buttons to zoom and to step through the list.
#pragma once

#include <QTimer>
#include <QWidget>
#include <functional>
#include <memory>

#include "app/view/preview/previewworker.h"

class ItemModel;
class MyBitmapView;
class SettingsHelper;

namespace Ui {
class PreviewForm;
}

class Preview : public QWidget {
    Q_OBJECT

public:
    explicit Preview(QWidget* parent = nullptr);
    ~Preview() override;

    const Ui::PreviewForm& form() const { return *ui; }

    // Call once. currentJob supplies the actions and the output format. The preview must be destroyed before
    // the actions.
    void follow(const ItemModel* inputs, const std::function<ConvertJob()>& currentJob);
    void restoreSettings(const SettingsHelper& group);
    void saveSettings(SettingsHelper& group) const;
    bool isBusy() const { return m_timer.isActive() || m_worker.isBusy(); }
    bool end() { return m_worker.end(); }

public slots:
    void onPreviewColorChanged(const QColor& color);
    void reload();  // the file or the load settings changed; deferred while hidden
    void onFilesChanged(const QStringList& files);
    void onSettingsChanged();  // the job's settings
    void onPrevious();
    void onNext();

private:
    void showEvent(QShowEvent* event) override;
    void setupViews();
    void setupButtons();
    void setupSpaceKey();

    void onInputsChanged();
    void showInput(int index);
    void onLoad();
    void onResetPreview();
    void onContextMenuRequested(const QPoint& screenPoint);
    QString wantedPath() const;
    void loadBitmap();
    void onLoaded(const BitmapLevels& picture, const TvkFileInfo& info);

    void onUsePreview(bool isOn);
    void onUpdate();
    void onPreviewFinished(const BitmapLevels& picture, const TvkFileInfo& info, const QStringList& failures);
    void showFailures(const QStringList& failures);
    void showBusy();

    MyBitmapView* before() const;
    MyBitmapView* after() const;
    void onSwitchTab();
    void onTabViewChanged();
    void onViewMoved(const MyBitmapView* view);
    void updateInfo();

    const std::unique_ptr<Ui::PreviewForm> ui;
    const ItemModel* m_inputs = nullptr;
    std::function<ConvertJob()> m_currentJob;
    int m_index = 0;       // row in the inputs; -1 for m_chosenPath
    QString m_chosenPath;  // a picture chosen by the user instead of an input
    bool m_hasInputs = false, m_isStale = false;

    MyBitmapView* m_shownView = nullptr;  // the other one follows its zoom and position
    bool m_hasMoved = false;              // since the last tab switch
    QTimer m_timer;                       // debounces settings changes
    PreviewWorker m_worker;
};
