// Runs the desktop's small helper programs, never through a shell.
#pragma once

#include <QStringList>
#include <optional>

// Waits for the program and returns its trimmed output, or nullopt if it is missing or fails.
std::optional<QString> runDesktopProgram(const QString& program, const QStringList& arguments);

// The name of the desktop entry that opens this type, or an empty text.
QString defaultApplication(const QString& mimeType);
