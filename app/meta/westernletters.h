#pragma once

#include <QByteArray>

// Whether an 8-bit text that does not tell its code page is Western European beyond doubt. Polish, Czech or
// Turkish ones show other letters then, such as "Gyõr" for "Győr", and Russian ones nothing else.
bool readsWestern(const QByteArray& text);
