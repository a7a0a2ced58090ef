// A template, typed or chosen from those used before, with a menu of its tokens.
#pragma once

#include <QStringList>
#include <QWidget>

#include "app/meta/template/template.h"

class QComboBox;
class QToolButton;

class MyTemplateComboEdit : public QWidget {
    Q_OBJECT

public:
    explicit MyTemplateComboEdit(QWidget* parent = nullptr);

    QString currentTemplate() const;
    // The current template, then at most `count` earlier ones (-1 for all).
    QStringList history(int count = -1) const;
    void setHistory(const QStringList& templates);

    unsigned menuFlags = menuWithoutFileIndex | menuWithoutZoom;

public slots:
    void setTemplate(const QString& text);

signals:
    void templateChanged(const QString& text);

private:
    void onButton();

    QComboBox* const m_combo;
    QToolButton* const m_button;
};
