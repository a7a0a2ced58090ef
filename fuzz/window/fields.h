// Fields and menus in one step each: "set<TAB>cbPngInter<TAB>on", "entry<TAB>Image<TAB>Crop".
#pragma once

#include <QStringList>
#include <functional>

class QMenu;
class QWidget;

typedef std::function<int(int)> Chance;  // a number from 0 to less than the argument

QString encodedText(const QString& text);  // as in steps

bool isField(const QWidget* widget);
QString anyValue(const QWidget* field, const Chance& below);
void setField(QWidget* field, const QString& value);

// All entries are equally likely, also those of further menus. Empty if there is none.
QStringList anyEntry(const QMenu* menu, const Chance& below);
void chooseEntry(QMenu* menu, const QStringList& texts);

QString anyText(const Chance& below);  // encoded
void enterText(QWidget* receiver, const QString& text);
