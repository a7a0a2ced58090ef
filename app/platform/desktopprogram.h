// Runs the desktop's small helper programs, never through a shell.
#pragma once

#include <QStringList>
#include <optional>

// Waits for the program and returns its trimmed output, or nullopt if it is missing, fails or takes longer.
std::optional<QString> runDesktopProgram(const QString& program, const QStringList& arguments,
                                         int seconds = 10);

// The name of the desktop entry that opens this type. Empty if there is none, nullopt if it is not known.
std::optional<QString> defaultApplication(const QString& mimeType, int seconds = 10);
