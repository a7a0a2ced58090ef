/*
 * Holds the presets in memory and gives views their name or text by role. Settings are read once,
 * in the constructor, and written as a whole by save(). Removing rows saves by itself, whereas
 * after insertRows() and setData() the caller must call save().
 */
#include "app/panels/widgets/metadata/templatemodel.h"

#include "app/core/settings/settingshelper.h"

namespace {

const char group[] = "General", key[] = "TemplateList";

}  // namespace

TemplateModel::TemplateModel(QObject* parent) : QAbstractListModel(parent)
{
    // A QVariantMap is ordered by key, which sorts the loaded rows by name. Rows inserted later
    // stay where they were put.
    const QVariantMap stored = SettingsHelper(group).value(key).toMap();
    for (auto preset = stored.begin(); preset != stored.end(); ++preset)
        m_presets.append({preset.key(), preset->toString()});
}

int TemplateModel::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : m_presets.size();
}

QVariant TemplateModel::data(const QModelIndex& index, int role) const
{
    // An invalid index has row -1, which hasIndex() refuses.
    if (!hasIndex(index.row(), 0) || (role != Qt::DisplayRole && role != Qt::UserRole))
        return {};
    const Preset& preset = m_presets[index.row()];
    return role == Qt::UserRole ? preset.text : preset.name;
}

bool TemplateModel::setData(const QModelIndex& index, const QVariant& value, int role)
{
    if (!hasIndex(index.row(), 0))
        return false;
    if (role == Qt::EditRole)
        m_presets[index.row()].name = value.toString();
    else if (role == Qt::UserRole)
        m_presets[index.row()].text = value.toString();
    return true;
}

bool TemplateModel::insertRows(int row, int count, const QModelIndex& parent)
{
    // A row equal to the size is allowed and appends. New rows are blank until setData() fills
    // them.
    if (row < 0 || count < 1 || row > m_presets.size())
        return false;
    beginInsertRows(parent, row, row + count - 1);
    m_presets.insert(row, count, {});
    endInsertRows();
    return true;
}

bool TemplateModel::removeRows(int row, int count, const QModelIndex& parent)
{
    // With 5 presets and row 3, a count of 2 passes and 3 fails. Row -1 is refused too, so
    // removing "no preset" does nothing.
    if (row < 0 || count < 1 || count > m_presets.size() - row)
        return false;
    beginRemoveRows(parent, row, row + count - 1);
    m_presets.remove(row, count);
    endRemoveRows();
    save();
    return true;
}

QStringList TemplateModel::names() const
{
    QStringList names;
    for (const Preset& preset : m_presets)
        names += preset.name;
    return names;
}

void TemplateModel::save() const
{
    QVariantMap stored;
    // The name is the key, so of two rows with the same name only the later one would be stored.
    for (const Preset& preset : m_presets)
        stored[preset.name] = preset.text;
    SettingsHelper(group).setValue(key, stored);
}
