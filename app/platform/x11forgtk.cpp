#include "app/platform/x11forgtk.h"

#include <QByteArrayList>
#include <algorithm>

namespace {

bool hasGtkDialogs()
{
    const QByteArrayList known = {"GNOME", "X-CINNAMON", "UNITY", "MATE", "XFCE", "LXDE"};
    const QByteArrayList names = qgetenv("XDG_CURRENT_DESKTOP").toUpper().split(':');
    return std::any_of(names.begin(), names.end(),
                       [&](const QByteArray& name) { return known.contains(name); });
}

}  // namespace

// What the user has set holds. Without an X11 server Qt and GTK take Wayland after all.
X11ForGtk::X11ForGtk()
    : m_isWanted(hasGtkDialogs() && qEnvironmentVariableIsSet("DISPLAY") &&
                 !qEnvironmentVariableIsSet("QT_QPA_PLATFORM") && !qEnvironmentVariableIsSet("GDK_BACKEND"))
{
    if (m_isWanted) {
        qputenv("QT_QPA_PLATFORM", "xcb;wayland");
        qputenv("GDK_BACKEND", "x11,wayland");
    }
}

void X11ForGtk::end() const
{
    if (m_isWanted) {
        qunsetenv("QT_QPA_PLATFORM");
        qunsetenv("GDK_BACKEND");
    }
}
