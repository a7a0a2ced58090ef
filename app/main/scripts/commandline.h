// A job as one line for a POSIX shell, which calls the command-line converter Tessivo.
#pragma once

#include "app/convert/actions/processbase.h"
#include "app/core/settings/savesettings.h"

struct ExportedCommand {
    QByteArray line;      // UTF-8, without a line end
    QStringList leftOut;  // translated: the actions, and the format, that have no words there
};

// A format without a name keeps those of the sources.
ExportedCommand exportCommand(const ActionList& actions, const TVKSaveSettings::FormatOptions& format,
                              const QStringList& files);

// After false a file of that path is as it was.
bool saveCommand(const QString& path, const ExportedCommand& command);
