// The input page: the list of files that will be converted, with what adds, removes and shows them.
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

    // These work in the group that the store has open.
    void saveSettings(QSettings& store) const;
    void restoreSettings(QSettings& store);

    FileListViewEx* view() const;
    // The shown files, in their order. Waits for those that are still being looked up.
    QStringList getFileList() const;
    void setFileList(const QStringList& paths);  // keeps their order
    void addFileList(const QStringList& paths);
    void setPathname(const QString& folder);  // where the dialogs begin
    void setExtended(bool extended);          // an empty list becomes a place to drop files on

public slots:
    void selectAll();
    void clear();
    void removeSelectedFiles();

private:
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
