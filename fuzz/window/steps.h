// What a user does with the window, as lines of text that can be repeated: "click<TAB>tbAdd<TAB>50 50".
#pragma once

#include <QStringList>

class QWidget;

typedef QStringList Step;  // its kind, then its arguments

// Does the step in the topmost window. One whose widget is not there is left out.
void perform(const Step& step);

// The window that gets what the user does: a menu, a dialog or the main window.
QWidget* topWindow();

// What is visible and enabled, with the names under which the steps know it.
struct NamedWidget {
    QString name;
    QWidget* widget;
};
QList<NamedWidget> namedWidgets(QWidget* window);

bool isWorkedWith(const QWidget* widget);  // by users
int itemCount(const QWidget* widget);      // entries, tabs or rows, each of which can be clicked
