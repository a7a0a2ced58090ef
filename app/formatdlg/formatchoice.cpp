#include "app/formatdlg/formatchoice.h"

#include "app/formatdlg/write/writesettings.h"
#include "libtvk/api/formats.h"

MyFormatComboBox::MyFormatComboBox(QWidget* parent) : QComboBox(parent)
{
    connect(this, QOverload<int>::of(&QComboBox::currentIndexChanged), this,
            &MyFormatComboBox::onCurrentchanged);
}

int MyFormatComboBox::currentFormatIndex() const
{
    const QVariant format = currentData();
    return format.isNull() ? -1 : format.toInt();
}

QString MyFormatComboBox::currentFormatName() const
{
    const int format = currentFormatIndex();
    return format < 0 ? QString() : tvkFormatGetName(format);
}

void MyFormatComboBox::selectFormatByName(const QString& name)
{
    const int format = tvkFormatGetIndex(name.toLatin1());
    if (const int index = format < 0 ? -1 : findData(format); index >= 0)
        setCurrentIndex(index);
}

void MyFormatComboBox::onCurrentchanged()
{
    emit formatChanged(currentFormatIndex());
}

MyFormatSettingsButton::MyFormatSettingsButton(QWidget* parent) : QToolButton(parent)
{
    setEnabled(false);
    connect(this, &QToolButton::clicked, this, &MyFormatSettingsButton::onOptions);
}

void MyFormatSettingsButton::setFormatIndex(int format)
{
    m_format = format;
    setEnabled(format == -1 || TVKSaveSettings::hasSettings(format));
}

void MyFormatSettingsButton::setFormatName(const QString& name)
{
    setFormatIndex(tvkFormatGetIndex(name.toLatin1()));
}

void MyFormatSettingsButton::onOptions()
{
    if (m_settings)
        DlgWriteSettings::show(m_format, *m_settings, this);
}
