// Opens a new message in the desktop's mail client, through xdg-email. Whether it is sent stays unknown.
#pragma once

#include <QStringList>

struct MapiMessageData {
    QString to, subject, text;
    QStringList files;  // must outlive this program, and have safe names
};

namespace MapiMailer {

bool isInstalled();  // may take a moment
bool send(const MapiMessageData& message);

// For some clients xdg-email pastes all paths into one quoted list, where a name could add a recipient.
QString safeFileName(QString name);

}  // namespace MapiMailer
