// One of the input files before and after the actions, with the buttons to zoom and to step through the list.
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

    // Once. The function tells the actions and the output format of a run. The preview has to go before the
    // actions do.
    void follow(const ItemModel* inputs, const std::function<ConvertJob()>& currentJob);
    void restoreSettings(const SettingsHelper& group);
    void saveSettings(SettingsHelper& group) const;
    bool isBusy() const { return m_timer.isActive() || m_worker.isBusy(); }

public slots:
    void onPreviewColorChanged(const QColor& color);
    void reload();             // the file or the way to read it has changed; done when the preview is seen
    void onSettingsChanged();  // of the job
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
    int m_index = 0;       // in the inputs; -1 for the chosen picture
    QString m_chosenPath;  // of a picture that need not be among them
    bool m_hasInputs = false, m_isStale = false;

    MyBitmapView* m_shownView = nullptr;  // the other one follows its zoom and position
    bool m_hasMoved = false;              // since it was brought to the front
    QTimer m_timer;                       // gathers quick changes into one pass
    PreviewWorker m_worker;
};
