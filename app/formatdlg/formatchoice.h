// Widgets for choosing the output format: a combo box, and a button that opens that format's options.
#pragma once

#include <QComboBox>
#include <QToolButton>

class TVKSaveSettings;

// Each entry's data is an index into the library's format table; -1 or no data means no fixed format.
class MyFormatComboBox : public QComboBox {
    Q_OBJECT

public:
    explicit MyFormatComboBox(QWidget* parent = nullptr);

    // Fills the box with the formats that the user wants to be offered, and keeps the current one.
    void showFormats(const QString& labelOfNone);

    int currentFormatIndex() const;     // -1 for no fixed format, or one that is not available
    QString currentFormatName() const;  // the short name; empty for no fixed format
    // A format that is not offered gets an entry of its own: another one would replace pictures by others.
    void selectFormatByName(const QString& name);

signals:
    void formatChanged(int format);

private:
    void onCurrentchanged();
};

class MyFormatSettingsButton : public QToolButton {
    Q_OBJECT

public:
    explicit MyFormatSettingsButton(QWidget* parent = nullptr);

    void setSettings(TVKSaveSettings* settings) { m_settings = settings; }  // must outlive the button

public slots:
    void setFormatIndex(int format);
    void setFormatName(const QString& name);

private:
    void onOptions();

    int m_format = -1;
    TVKSaveSettings* m_settings = nullptr;
};
