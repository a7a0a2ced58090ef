// Command lines are for a POSIX shell.
#pragma once

#include <QString>
#include <array>

// A text or a path as one word that the shell takes literally.
QByteArray shellWord(const QString& text);

// Red, green and blue as three numbers.
QByteArray colourWords(const std::array<uint8_t, 4>& colour);
