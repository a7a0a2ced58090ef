#include "app/scripts/commandline.h"

#include <QCoreApplication>
#include <QIODevice>

#include "app/convert/actions/shellword.h"
#include "app/core/files/safewrite.h"

namespace {

// Boolean options are exported as a flag without a value, or omitted.
const struct {
    const char *format, *option, *word;
} formatWords[] = {
    {"jpeg", "quality", "-q"},     {"jpeg", "optimizeHuffman", "-opthuff"},
    {"jpeg", "progressive", "-i"}, {"png", "level", "-clevel"},
    {"png", "interlaced", "-i"},   {"tiff", "compress", "-c"},
    {"tiff", "quality", "-q"},     {"webp", "quality", "-q"},
};

QByteArray optionText(const QByteArray& word, const QVariant& value)
{
    if (value.type() == QVariant::Bool)
        return value.toBool() ? word + ' ' : QByteArray();
    // The converter numbers the kinds of TIFF compression as we do, but for the last one.
    const int number = word == "-c" && value.toInt() == 5 ? 8 : value.toInt();
    return word + ' ' + QByteArray::number(number) + ' ';
}

QByteArray formatText(const TVKSaveSettings::FormatOptions& format)
{
    QByteArray text;
    for (const auto& [option, value] : format.second)
        for (const auto& row : formatWords) {
            if (format.first == row.format && option == row.option)
                text += optionText(row.word, value);
        }
    return text.isEmpty() ? text : "-out " + format.first.toUtf8() + ' ' + text;
}

}  // namespace

ExportedCommand exportCommand(const ActionList& actions, const TVKSaveSettings::FormatOptions& format,
                              const QStringList& files)
{
    ExportedCommand command = {"tessivo ", {}};
    for (const auto& [action, params] : actions) {
        const QByteArray words = action->commandLine(params);
        command.line += words + ' ';
        if (words.isEmpty())
            command.leftOut += QCoreApplication::translate("Convert", action->name());
    }
    command.leftOut.removeDuplicates();
    const QByteArray output = formatText(format);
    command.line += output;
    if (output.isEmpty() && !format.first.isEmpty())
        command.leftOut +=
            QCoreApplication::translate("Convert", "Output format %1").arg(format.first.toUpper());
    for (const QString& file : files)
        command.line += shellWord(file) + ' ';
    return command;
}

bool saveCommand(const QString& path, const ExportedCommand& command)
{
    return writeSafely(path,
                       [&](QIODevice& file) { return file.write(command.line) == command.line.size(); });
}
