/*
 * Finds what one window has changed by letting the save callback write its settings into a scratch
 * store and comparing the result with the snapshot before it. The constructor takes the first
 * snapshot. write() takes another, copies the differences into the shared store and keeps the new
 * snapshot for the next comparison.
 */
#include "app/core/settings/changedsettings.h"

#include <QSettings>
#include <QTemporaryDir>

#include "app/core/settings/generalsettings.h"
#include "app/core/singleton.h"

// Members are initialised in the order of their declaration, so m_save must stay declared before
// m_written, whose collect() calls it.
ChangedSettings::ChangedSettings(std::function<void()> save) : m_save(std::move(save)), m_written(collect())
{
}

ChangedSettings::Values ChangedSettings::collect() const
{
    const QTemporaryDir folder;
    auto scratch = std::make_unique<QSettings>(folder.filePath("scratch.ini"), QSettings::IniFormat);
    // The reference stays good after the move, which hands over the object's ownership and not the
    // object; the second exchangeStore() returns it for deletion.
    QSettings& store = *scratch;
    GeneralSettings& general = MySingleton<GeneralSettings>::instance();
    std::unique_ptr<QSettings> usual = general.exchangeStore(std::move(scratch));
    m_save();
    Values values;
    for (const QString& key : store.allKeys())
        values[key] = store.value(key);
    store.clear();  // or it would be written, and synced to a disk that may be busy
    general.exchangeStore(std::move(usual));
    return values;
}

void ChangedSettings::write()
{
    const Values values = collect();
    QSettings& store = MySingleton<GeneralSettings>::instance().store();
    store.sync();  // with what other windows have written
    for (auto value = values.cbegin(); value != values.cend(); ++value) {
        // If the snapshot had a=1 and b=2 and now has a=1 and b=3, b is written, and a only if the
        // store lacks it.
        if (!store.contains(value.key()) || *value != m_written.value(value.key()))
            store.setValue(value.key(), *value);
    }
    store.sync();
    if (store.status() != QSettings::NoError)
        qWarning("The settings could not be saved in %s", qPrintable(store.fileName()));
    m_written = values;
}
