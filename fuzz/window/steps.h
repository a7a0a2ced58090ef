// What a user does with the window, as lines of text that can be repeated: "click<TAB>tbAdd<TAB>50 50".
#pragma once

#include <QStringList>

class QWidget;

typedef QStringList Step;  // its kind, then its arguments

// Does the step in the topmost window. One whose widget is not there is left out.
void perform(const Step& step);

// The window that gets what the user does: a menu, a dialog or the main window.
QWidget* topWindow();

// The names under which the steps know the widgets of a window: those that a user works with, or all.
QStringList widgetNames(QWidget* window, bool areAllWanted);
int itemCount(QWidget* window, const QString& widget);  // entries, tabs or rows, each of which can be clicked
