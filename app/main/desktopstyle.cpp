#include "app/main/desktopstyle.h"

#include <QIcon>

int DesktopStyle::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                            QStyleHintReturn* data) const
{
    // A long list gets a scroll bar. As a menu it would fill the screen.
    if (hint == SH_ComboBox_Popup)
        return 0;
    // Without icons for OK and Cancel in the desktop's theme, Qt would take coarse ones of its own.
    if (hint == SH_DialogButtonBox_ButtonsHaveIcons && !QIcon::hasThemeIcon("dialog-ok"))
        return 0;
    return QProxyStyle::styleHint(hint, option, widget, data);
}
