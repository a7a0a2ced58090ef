#include "formatchoice.h"

#include "writesettings.h"

MyFormatComboBox::MyFormatComboBox(QWidget* parent) : QComboBox(parent)
{
    connect(this, QOverload<int>::of(&QComboBox::currentIndexChanged), this,
            &MyFormatComboBox::onCurrentchanged);
}

void MyFormatComboBox::onCurrentchanged(int index)
{
    const QVariant format = itemData(index);
    emit formatChanged(format.isNull() ? -1 : format.toInt());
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
