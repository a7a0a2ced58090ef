// Fields for a folder or file path, which can be typed, picked from the history or browsed for. Returned
// paths use "/" as the separator.
#pragma once

#include <QStringList>
#include <QWidget>

class QComboBox;

class MyFolderComboEdit : public QWidget {
    Q_OBJECT

public:
    explicit MyFolderComboEdit(QWidget* parent = nullptr);

    QString folder() const;
    // At most `count` entries (-1 for all), most recent first, preceded by the typed text if it is new.
    QStringList history(int count = -1) const;
    void addHistory(const QStringList& folders);

public slots:
    void setFolder(const QString& folder);  // an empty one changes nothing

signals:
    void folderChanged(const QString& folder);  // as it is shown

protected:
    virtual void onButton();
    QComboBox* combo() const { return m_combo; }

private:
    void onIndexChanged(int index);
    void putFirst(const QString& text);

    QComboBox* const m_combo;
};

class MyFileComboEdit : public MyFolderComboEdit {
    Q_OBJECT

public:
    explicit MyFileComboEdit(QWidget* parent = nullptr);

signals:
    void filenameChanged(const QString& filename);

private:
    void onButton() override;
};
