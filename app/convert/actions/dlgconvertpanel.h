// The interface of an action's settings widget, as used by actions and the action list.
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
