#pragma once

#include <QByteArray>
#include <QLocale>

// Whether an 8-bit text that does not tell its code page is Western European beyond doubt. Polish, Czech or
// Turkish ones show other letters then, such as "Gyõr" for "Győr", and Russian ones nothing else.
// Where the system's language is one of those, only whole captions leave no doubt.
bool readsWestern(const QByteArray& text, QLocale::Language system);
