// What the desktop calls a kind of file, and its icon. The name's extension decides; the file is not asked.
#pragma once

#include <QIcon>
#include <QString>

QString fileTypeText(const QString& name);

// For the GUI thread only.
QIcon fileIcon(const QString& name, bool isFolder);
QIcon parentFolderIcon();
