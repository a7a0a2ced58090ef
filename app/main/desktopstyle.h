// The desktop's own style, without what looks wrong in this program.
#pragma once

#include <QProxyStyle>

class DesktopStyle : public QProxyStyle {
public:
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* data) const override;
};
