// The three editors of IPTC fields.
#pragma once

#include "app/panels/widgets/metadata/iptceditbase.h"

class QLineEdit;
class QListWidget;
class QPlainTextEdit;

// One line of text.
class IptcComboBox : public IptcEditBase {
public:
    explicit IptcComboBox(QWidget* parent = nullptr);

    QLineEdit* lineEdit() const { return m_edit; }
    QString value() const override;
    void setValue(const QString& text) override;
    void appendValue(const QString& text) override;  // inserts at the cursor and selects it

private:
    QLineEdit* m_edit;
};

// Several lines.
class IptcMultiEditBox : public IptcEditBase {
public:
    explicit IptcMultiEditBox(QWidget* parent = nullptr);

    QString value() const override;
    void setValue(const QString& text) override;
    void appendValue(const QString& text) override;  // at the cursor

private:
    bool eventFilter(QObject* watched, QEvent* event) override;

    QPlainTextEdit* const m_edit;
};

// A list, and a line for new entries. Its value has ";" between the entries.
class IptcListBox : public IptcEditBase {
public:
    explicit IptcListBox(QWidget* parent = nullptr);

    void setVisibleRows(int rows);
    QString value() const override;               // includes text typed but not yet added
    void setValue(const QString& text) override;  // adds what is missing, and removes nothing
    void appendValue(const QString& text) override { setValue(text); }

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    QStringList entries() const;
    void addTyped();

    QComboBox* const m_new;
    QListWidget* const m_list;
};
