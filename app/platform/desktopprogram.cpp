/*
 * Starts a helper program, blocks until it ends and takes its output only after a normal exit with
 * code 0.
 */
#include "app/platform/desktopprogram.h"

#include <QProcess>

std::optional<QString> runDesktopProgram(const QString& program, const QStringList& arguments, int seconds)
{
    QProcess process;
    process.start(program, arguments, QIODevice::ReadOnly);
    // The wait also fails when the program could not be started. After a timeout, the destructor
    // of QProcess kills it.
    if (!process.waitForFinished(1000 * seconds) || process.exitStatus() != QProcess::NormalExit ||
        process.exitCode() != 0)
        return {};
    return QString::fromLocal8Bit(process.readAllStandardOutput()).trimmed();
}

std::optional<QString> defaultApplication(const QString& mimeType, int seconds)
{
    return runDesktopProgram("xdg-mime", {"query", "default", mimeType}, seconds);
}
