// The wheel with Alt steps through the files: it calls the parent's slots onPrevious and onNext.
#pragma once

#include <QObject>

#include "app/view/image/wheelnotches.h"

class PreviewEventFilter : public QObject {
    Q_OBJECT

public:
    using QObject::QObject;

    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    WheelNotches m_notches;
};
