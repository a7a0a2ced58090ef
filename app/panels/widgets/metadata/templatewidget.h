// An editor for a template of several lines, with the menu of tokens and the user's named templates.
#pragma once

#include <QPersistentModelIndex>
#include <QWidget>
#include <memory>

class TemplateModel;

namespace Ui {
class TemplateWidget;
}

class TemplateWidget : public QWidget {
    Q_OBJECT

public:
    explicit TemplateWidget(QWidget* parent = nullptr);
    ~TemplateWidget() override;

    QString text() const;
    void setText(const QString& text, const QString& defaultText);
    void setUsePreset(bool isUsed);
    void setUseFileIndex(bool isUsed) { m_useFileIndex = isUsed; }

private:
    void onInsert();
    void onDefault();
    void onSave();
    void onDel();
    void onPreset(int row);
    void onTextChanged();
    void onRowsAboutToChange();
    void onRowsChanged();
    void showPreset(int row);  // leaves the text alone

    const std::unique_ptr<Ui::TemplateWidget> ui;
    TemplateModel& m_model;
    QPersistentModelIndex m_preset;
    QString m_defaultText;
    bool m_useFileIndex = false;
    bool m_isFollowingBox = true;
};
