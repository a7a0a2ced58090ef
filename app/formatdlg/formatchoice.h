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

    int currentFormatIndex() const;                // -1 for no fixed format
    QString currentFormatName() const;             // the short name; empty for no fixed format
    void selectFormatByName(const QString& name);  // changes nothing when the format is not offered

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
