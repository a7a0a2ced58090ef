// The user's named templates. A row shows its name; the user role is the template.
#pragma once

#include <QAbstractListModel>
#include <QVector>

class TemplateModel : public QAbstractListModel {
public:
    explicit TemplateModel(QObject* parent = nullptr);  // loads the stored templates, sorted by name

    int rowCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role = Qt::EditRole) override;
    bool insertRows(int row, int count, const QModelIndex& parent = {}) override;
    bool removeRows(int row, int count, const QModelIndex& parent = {}) override;  // and saves

    QStringList names() const;
    void save() const;

private:
    struct Preset {
        QString name, text;
    };

    QVector<Preset> m_presets;
};

// All editors share MySingleton<TemplateManager>.
struct TemplateManager {
    TemplateModel model;
};
