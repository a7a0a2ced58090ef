// A folder or a file, typed, chosen from those used before, or looked for in a dialog. Texts that are handed
// out have "/" between folders.
#pragma once

#include <QStringList>
#include <QWidget>

class QComboBox;

class MyFolderComboEdit : public QWidget {
    Q_OBJECT

public:
    explicit MyFolderComboEdit(QWidget* parent = nullptr);

    QString folder() const;
    // The last one first, at most as many as asked for; what was only typed comes before them.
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
