// The settings widget of an action, as actions and the action list see it.
#pragma once

#include <QWidget>

#include "app/core/paramlist.h"

class DlgConvertPanel : public QWidget {
    Q_OBJECT

public:
    using QWidget::QWidget;

    virtual ParamList getParams() const = 0;
    virtual void setParams(const ParamList& params) = 0;

signals:
    void settingsChanged();
};
