// The box in which the user picks the language of the interface: automatic, English, or one of the
// translations that are installed.
#pragma once

#include <QComboBox>

class LanguageComboBox : public QComboBox {
    Q_OBJECT

public:
    explicit LanguageComboBox(QWidget* parent = nullptr);

    void init(const QString& current);  // fills the list
    QString currentLanguage() const;    // a code such as "de", empty for automatic

signals:
    void languageChanged(const QString& code);

private slots:
    void onCurrentIndexChanged(int index);
};
