// Asks for a name, and offers those that are in use.
#pragma once

#include <QDialog>

class QComboBox;

class DlgHistoryList : public QDialog {
    Q_OBJECT

public:
    DlgHistoryList(const QStringList& names, QWidget* parent);

    QString name() const;

private:
    QComboBox* m_list;
};
