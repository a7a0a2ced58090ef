/*
 * Keeps one settings group open for the life of the object and moves values between its keys and
 * variables or widgets. The number and flag readers go through one template that assigns the
 * fallback when a stored value cannot be used, and the widget methods are thin layers over the
 * plain ones. Keys are relative to the open group, so after end() they would refer to the
 * enclosing one.
 */
#include "app/core/settings/settingshelper.h"

#include <QAbstractButton>
#include <QAbstractSlider>
#include <QComboBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QSpinBox>

#include "app/core/settings/generalsettings.h"
#include "app/core/settings/storedoption.h"
#include "app/core/singleton.h"

namespace {

template <class Type>
void read(const SettingsHelper& group, const char* key, const Type& fallback, Type& target)
{
    // Callers below pass uninitialised variables, so a failed read has to assign something.
    if (!takeValue(group.value(key), {}, target))
        target = fallback;
}

}  // namespace

SettingsHelper::SettingsHelper(const QString& group)
    : SettingsHelper(MySingleton<GeneralSettings>::instance().store(), group)
{
}

SettingsHelper::SettingsHelper(QSettings& store, const QString& group) : m_store(store)
{
    m_store.beginGroup(group);
}

void SettingsHelper::end()
{
    // The destructor calls this too; the flag stops a second call from closing the group of an
    // enclosing helper.
    if (m_isOpen)
        m_store.endGroup();
    m_isOpen = false;
}

QVariant SettingsHelper::value(const char* key, const QVariant& fallback) const
{
    return m_store.value(key, fallback);
}

void SettingsHelper::setValue(const char* key, const QVariant& value)
{
    m_store.setValue(key, value);
}

void SettingsHelper::readString(QString& text, const char* key) const
{
    read(*this, key, QString(), text);
}
void SettingsHelper::writeString(const QString& text, const char* key)
{
    setValue(key, text);
}

void SettingsHelper::readInt(int& number, const char* key, int fallback) const
{
    read(*this, key, fallback, number);
}
void SettingsHelper::writeInt(int number, const char* key)
{
    setValue(key, number);
}

void SettingsHelper::readBool(bool& flag, const char* key, bool fallback) const
{
    read(*this, key, fallback, flag);
}
void SettingsHelper::writeBool(bool flag, const char* key)
{
    setValue(key, flag);
}

void SettingsHelper::readUInt(unsigned& number, const char* key, unsigned fallback) const
{
    read(*this, key, fallback, number);
}
void SettingsHelper::writeUInt(unsigned number, const char* key)
{
    setValue(key, number);
}

void SettingsHelper::restoreGeometry(QWidget* widget, const char* key) const
{
    // A missing key gives an empty array, which QWidget refuses without moving the window.
    widget->restoreGeometry(value(key).toByteArray());
}
void SettingsHelper::saveGeometry(const QWidget* widget, const char* key)
{
    setValue(key, widget->saveGeometry());
}

void SettingsHelper::readComboIndex(QComboBox* box, const char* key, int fallback) const
{
    int index;
    readInt(index, key, fallback);
    // An index from a box with more entries, or the -1 stored when nothing was selected, gives the
    // fallback: 5 in a box of three entries is refused. The box must be filled before this call.
    box->setCurrentIndex(index >= 0 && index < box->count() ? index : fallback);
}
void SettingsHelper::writeComboIndex(const QComboBox* box, const char* key)
{
    writeInt(box->currentIndex(), key);
}

void SettingsHelper::readSpinValue(QSpinBox* box, const char* key, int fallback) const
{
    int number;
    readInt(number, key, fallback);
    // QSpinBox moves a number outside its range to the nearest limit, so the range has to be set
    // before this call.
    box->setValue(number);
}
void SettingsHelper::writeSpinValue(const QSpinBox* box, const char* key)
{
    writeInt(box->value(), key);
}

void SettingsHelper::readChecked(QAbstractButton* button, const char* key, bool fallback) const
{
    bool isChecked;
    readBool(isChecked, key, fallback);
    button->setChecked(isChecked);
}
void SettingsHelper::writeChecked(const QAbstractButton* button, const char* key)
{
    writeBool(button->isChecked(), key);
}

// Checks one button and relies on the pair being exclusive to uncheck the other. With no usable
// value, a fallback of false selects the first.
void SettingsHelper::readRadioPair(QAbstractButton* first, QAbstractButton* second, const char* key,
                                   bool fallback) const
{
    bool isSecond;
    readBool(isSecond, key, fallback);
    (isSecond ? second : first)->setChecked(true);
}

void SettingsHelper::readSliderValue(QAbstractSlider* slider, const char* key, int fallback) const
{
    int number;
    readInt(number, key, fallback);
    // Limited to the slider's range, as with the spin box.
    slider->setValue(number);
}
void SettingsHelper::writeSliderValue(const QAbstractSlider* slider, const char* key)
{
    writeInt(slider->value(), key);
}

void SettingsHelper::readLineText(QLineEdit* edit, const char* key) const
{
    // A missing key clears the edit.
    edit->setText(value(key).toString());
}
void SettingsHelper::writeLineText(const QLineEdit* edit, const char* key)
{
    writeString(edit->text(), key);
}

void SettingsHelper::readItems(QComboBox* box, const char* key) const
{
    box->addItems(value(key).toStringList());
}

void SettingsHelper::readText(QPlainTextEdit* edit, const char* key, const QString& fallback) const
{
    QString text;
    read(*this, key, fallback, text);
    edit->setPlainText(text);
}
void SettingsHelper::writeText(const QPlainTextEdit* edit, const char* key)
{
    writeString(edit->toPlainText(), key);
}
