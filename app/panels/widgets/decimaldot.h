// Where numbers have a decimal comma, a typed dot means one too in fields with decimals, anywhere in the
// program. Qt would take it for a separator of thousands: 1.5 would become 15.
#pragma once

#include <QObject>

class DecimalDot : public QObject {
public:
    DecimalDot();

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
};
