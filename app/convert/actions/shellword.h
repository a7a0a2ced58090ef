// Command lines are for a POSIX shell.
#pragma once

#include <QString>

// A text or a path as one word that the shell takes literally.
QByteArray shellWord(const QString& text);
