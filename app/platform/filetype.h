// The desktop's description and icon for a file type, chosen by extension without opening the file.
#pragma once

#include <QIcon>
#include <QString>

QString fileTypeText(const QString& name);

// For the GUI thread only.
QIcon fileIcon(const QString& name, bool isFolder);
QIcon parentFolderIcon();
