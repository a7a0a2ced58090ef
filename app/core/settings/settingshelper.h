// Reads and writes plain keys, widget states and window geometry in one settings group, which stays open
// while the helper lives. Helpers can be nested if they are destroyed in reverse order.
#pragma once

#include <QSettings>
#include <QString>
#include <QVariant>

class QAbstractButton;
class QAbstractSlider;
class QComboBox;
class QLineEdit;
class QPlainTextEdit;
class QSpinBox;
class QWidget;

class SettingsHelper {
public:
    explicit SettingsHelper(const QString& group);  // of the program's own store
    SettingsHelper(QSettings& store, const QString& group);
    ~SettingsHelper() { end(); }
    SettingsHelper(const SettingsHelper&) = delete;
    SettingsHelper& operator=(const SettingsHelper&) = delete;

    void end();  // closes the group before the helper ends
    QSettings& store() { return m_store; }

    QVariant value(const char* key, const QVariant& fallback = {}) const;
    void setValue(const char* key, const QVariant& value);

    // The value is stored in the first argument. A missing key or a value of the wrong type gives the
    // fallback.
    void readString(QString& text, const char* key) const;  // empty when missing
    void writeString(const QString& text, const char* key);
    void readInt(int& number, const char* key, int fallback) const;
    void writeInt(int number, const char* key);
    void readBool(bool& flag, const char* key, bool fallback) const;
    void writeBool(bool flag, const char* key);
    void readUInt(unsigned& number, const char* key, unsigned fallback) const;
    void writeUInt(unsigned number, const char* key);

    void restoreGeometry(QWidget* widget, const char* key) const;  // stays as it is when missing
    void saveGeometry(const QWidget* widget, const char* key);
    void readComboIndex(QComboBox* box, const char* key, int fallback) const;
    void writeComboIndex(const QComboBox* box, const char* key);
    void readSpinValue(QSpinBox* box, const char* key, int fallback) const;
    void writeSpinValue(const QSpinBox* box, const char* key);
    void readChecked(QAbstractButton* button, const char* key, bool fallback) const;
    void writeChecked(const QAbstractButton* button, const char* key);
    // A stored true selects the second button; save that button with writeChecked.
    void readRadioPair(QAbstractButton* first, QAbstractButton* second, const char* key, bool fallback) const;
    void readSliderValue(QAbstractSlider* slider, const char* key, int fallback) const;
    void writeSliderValue(const QAbstractSlider* slider, const char* key);
    void readLineText(QLineEdit* edit, const char* key) const;
    void writeLineText(const QLineEdit* edit, const char* key);
    void readItems(QComboBox* box, const char* key) const;  // appends to the existing entries
    void readText(QPlainTextEdit* edit, const char* key, const QString& fallback) const;
    void writeText(const QPlainTextEdit* edit, const char* key);

private:
    QSettings& m_store;
    bool m_isOpen = true;
};
