// On GNOME and other desktops of GTK, Qt shows GTK's dialogs. On Wayland nothing ties these to the window
// that waits for them: they get behind it, and the program seems to hang. On X11, which these desktops offer
// too, they stay above.
#pragma once

class X11ForGtk {
public:
    X11ForGtk();  // before the QApplication is made
    // Programs that this one starts choose for themselves.
    void end() const;

private:
    const bool m_isWanted;
};
