#include "app/platform/desktopprogram.h"

#include <QProcess>

std::optional<QString> runDesktopProgram(const QString& program, const QStringList& arguments)
{
    const int patience = 10000;  // milliseconds
    QProcess process;
    process.start(program, arguments, QIODevice::ReadOnly);
    if (!process.waitForFinished(patience) || process.exitStatus() != QProcess::NormalExit ||
        process.exitCode() != 0)
        return {};
    return QString::fromLocal8Bit(process.readAllStandardOutput()).trimmed();
}

QString defaultApplication(const QString& mimeType)
{
    return runDesktopProgram("xdg-mime", {"query", "default", mimeType}).value_or(QString());
}
