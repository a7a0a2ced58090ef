/*
 * Builds a mailto: URL from the message and hands it to xdg-email together with the attachments.
 * send() refuses the message if a path, folders included, has a character that safeFileName()
 * would replace. Its result tells only whether the helper was started.
 */
#include "app/platform/mapimailer.h"

#include <QProcess>
#include <QStandardPaths>
#include <QUrl>

#include "app/platform/desktopprogram.h"

namespace {

const char program[] = "xdg-email";

bool breaksQuotedList(QChar c)
{
    return c == '\'' || c == ',' || c == '\\' || c.category() == QChar::Other_Control;
}

bool isSafe(const QString& text)
{
    return std::none_of(text.begin(), text.end(), breaksQuotedList);
}

}  // namespace

bool MapiMailer::isInstalled()
{
    // A query that fails or takes too long counts as no mail client.
    return !QStandardPaths::findExecutable(program).isEmpty() &&
           !defaultApplication("x-scheme-handler/mailto").value_or(QString()).isEmpty();
}

// Uses a mailto: URL, because xdg-email's subject and body options mangle backslashes and reject empty texts.
bool MapiMailer::send(const MapiMessageData& message)
{
    QStringList arguments = {"--utf8"};
    for (const QString& path : message.files) {
        if (!isSafe(path))
            return false;
        arguments << "--attach" << path;
    }
    // Commas separate recipients, so the check leaves them out. Any other unsafe character empties
    // the whole list, and the message opens without a recipient.
    const QString to = isSafe(QString(message.to).remove(',')) ? message.to : QString();
    const QString lines = QString(message.text).replace('\n', "\r\n");
    arguments << "mailto:" + QUrl::toPercentEncoding(to, "@") +
                     "?subject=" + QUrl::toPercentEncoding(message.subject.simplified()) +
                     "&body=" + QUrl::toPercentEncoding(lines);
    return QProcess::startDetached(program, arguments);
}

QString MapiMailer::safeFileName(QString name)
{
    // "a,b'c.jpg" becomes "a_b_c.jpg".
    std::replace_if(name.begin(), name.end(), breaksQuotedList, '_');
    return name;
}
