/*
 * Lets the user choose an output format and open its options. The combo box keeps the library's
 * index as the data of each entry; a format that is not available has -1 there and its name in a
 * second role. Refilling the box saves the name and selects it again, so such a format is not
 * lost.
 */
#include "app/formatdlg/formatchoice.h"

#include "app/core/formatlists.h"
#include "app/formatdlg/write/writesettings.h"
#include "libtvk/api/formats.h"

namespace {

// Qt::UserRole itself is taken by the index that addItem() stores.
const int missingFormatRole = Qt::UserRole + 1;  // the name of a format that cannot be written here

}  // namespace

MyFormatComboBox::MyFormatComboBox(QWidget* parent) : QComboBox(parent)
{
    connect(this, QOverload<int>::of(&QComboBox::currentIndexChanged), this,
            &MyFormatComboBox::onCurrentchanged);
}

void MyFormatComboBox::showFormats(const QString& labelOfNone)
{
    // Must be read before clear() drops the entries. The refill also changes the current entry, so
    // formatChanged can be emitted before the old choice is back.
    const QString chosen = currentFormatName();
    clear();
    addItem(labelOfNone, -1);
    for (const auto& [label, format] : formatList(true, false))
        addItem(label, format);
    selectFormatByName(chosen);
}

int MyFormatComboBox::currentFormatIndex() const
{
    const QVariant format = currentData();
    return format.isNull() ? -1 : format.toInt();
}

QString MyFormatComboBox::currentFormatName() const
{
    const int format = currentFormatIndex();
    // The entry for no fixed format has nothing in the second role, which gives an empty name.
    return format < 0 ? currentData(missingFormatRole).toString() : tvkFormatGetName(format);
}

void MyFormatComboBox::selectFormatByName(const QString& name)
{
    const int format = name.isEmpty() ? -1 : tvkFormatGetIndex(name.toLatin1());
    const QString label = formatLabel(format);
    const bool isMissing = !name.isEmpty() && label.isEmpty();
    // A missing format is looked up by name, since its index of -1 would find the entry for no
    // fixed format instead. A format that the library knows but the box does not offer is added
    // below with its normal label and index.
    int entry = isMissing ? findData(name, missingFormatRole) : findData(format);
    if (entry < 0) {
        entry = count();
        addItem(isMissing ? tr("%1 - not available").arg(name.toUpper()) : label, isMissing ? -1 : format);
        if (isMissing)
            setItemData(entry, name, missingFormatRole);
    }
    setCurrentIndex(entry);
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
    // Without a call to setSettings() a click does nothing.
    if (m_settings)
        DlgWriteSettings::show(m_format, *m_settings, this);
}
