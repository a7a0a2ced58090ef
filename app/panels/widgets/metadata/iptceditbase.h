// The base of the IPTC field editors: a row with a label, the editor and a menu button, plus a history of
// earlier values.
#pragma once

#include <QWidget>
#include <functional>

class QComboBox;
class QGridLayout;
class QLabel;
class QMenu;
class QToolButton;
struct IPTC_DATA;

class IptcEditBase : public QWidget {
    Q_OBJECT

public:
    enum MenuFlags : unsigned {
        InsertNameOrAnnotation = 0x01,
        InsertFrom = 0x02,  // insert from another field
        CopyInto = 0x04,    // copy into a sibling editor
        History = 0x08,
        InsertFileFacts = 0x10,
    };

    // Values that differ from the record's are shown in bold.
    void init(const IPTC_DATA* record, int dataset);
    void setMenuFlags(unsigned flags) { m_menuFlags = flags; }
    void hideMenu(bool isHidden);

    virtual QString value() const = 0;
    virtual void setValue(const QString& text) = 0;
    virtual void appendValue(const QString& text) = 0;

    // Gives a label the width of the editors' labels, so that other rows line up with them.
    static void alignLabel(QLabel* label);

signals:
    void valueChanged();
    // The source is a dataset, or minus the id of a template token.
    void iptcCopyFrom(int dataset, int source);

protected:
    explicit IptcEditBase(QWidget* parent);

    // Puts the label, the editor and the button into columns 0 to 2 of a new grid's first row.
    QGridLayout* layOut(QWidget* editor);
    // Creates an editable combo box that lists the history. Editors without one list it in their menu.
    QComboBox* createLine();
    QString fieldName() const;
    bool isOriginal(const QString& text) const { return m_original.contains(text); }
    void remember(const QString& text);
    static void setBold(QWidget* widget, bool isBold);

private:
    QStringList history() const;
    void setHistory(const QStringList& values);
    void showHistory();
    void editHistory();
    void fillMenu();
    void addFields(QMenu* menu, const std::function<void(int)>& onChoice);
    void addHistory(QMenu* menu);

    QLabel* const m_label;
    QToolButton* const m_button;
    QComboBox* m_line = nullptr;
    int m_dataset = 0;
    unsigned m_menuFlags = 0;
    QStringList m_original;
};
