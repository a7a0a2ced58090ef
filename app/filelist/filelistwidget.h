// The input page: the list of files to convert, with the controls to add, remove and display them.
#pragma once

#include <QWidget>
#include <memory>

class FileListViewEx;
class ItemModel;
class QSettings;

namespace Ui {
class FileListWidget;
}

class FileListWidget : public QWidget {
    Q_OBJECT

public:
    explicit FileListWidget(QWidget* parent = nullptr);
    ~FileListWidget() override;

    // These use the store's current group.
    void saveSettings(QSettings& store) const;
    void restoreSettings(QSettings& store);

    FileListViewEx* view() const;
    // The visible files, in display order. Blocks until pending additions are complete.
    QStringList getFileList() const;
    void setFileList(const QStringList& paths);  // keeps their order
    void addFileList(const QStringList& paths);
    void setPathname(const QString& folder);  // the start folder of the file dialogs
    void setExtended(bool extended);          // if true, an empty list is replaced by a drop area

public slots:
    void selectAll();
    void clear();
    void removeSelectedFiles();

private:
    QString startFolder() const;
    void onAddFiles();
    void onAddFolder();
    void onChangeMode();
    void onSelectionChanged();
    void onModelUpdated();
    ItemModel* model() const;

    std::unique_ptr<Ui::FileListWidget> ui;
    QString m_folder;
    bool m_isExtended = false;
};
