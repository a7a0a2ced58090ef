// Exports a job as a shell command that calls the command-line converter Tessivo.
#pragma once

#include "app/convert/actions/processbase.h"
#include "app/core/settings/savesettings.h"

struct ExportedCommand {
    QByteArray line;      // UTF-8, without a line end
    QStringList leftOut;  // translated names of the actions, and the format, that cannot be exported
};

// A format without a name keeps each source's format.
ExportedCommand exportCommand(const ActionList& actions, const TVKSaveSettings::FormatOptions& format,
                              const QStringList& files);

// On failure an existing file is left unchanged.
bool saveCommand(const QString& path, const ExportedCommand& command);
