// A page of the program's settings.
#pragma once

#include <QPixmap>
#include <QWidget>

class MyThumbSettings;
class QTabWidget;
class ViewSettings;

class DlgSettingsPanel : public QWidget {
    Q_OBJECT

public:
    using QWidget::QWidget;

    virtual QString title() const { return {}; }
    virtual QPixmap icon() const { return {}; }
    virtual QTabWidget* tabWidget() const = 0;  // null for a page without tabs
    virtual void load() = 0;                    // copies the settings into the widgets
    virtual void save() = 0;
    virtual void widgetChanged() {}
    virtual void setCurrentTab(int index);
    virtual int currentTab() const;  // -1 without tabs

signals:
    void settingsChanged(const ViewSettings& settings);
    void settingsChanged(const MyThumbSettings& settings);
    void tabSettingsChanged(int maxChar, bool inChar, bool closeButton, int showThumb);
    void thumbnailsMustBeRefreshed(int);
    void settingsRequested(const QString&);

public slots:
    void onWidgetChanged() { widgetChanged(); }
    bool getFolder(QString& pathname);  // the result ends with "/"; false if the user cancels
};
