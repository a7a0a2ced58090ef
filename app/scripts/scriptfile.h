// Script files (*.xbs): a whole set-up of actions and output settings as an XML document.
#pragma once

#include <QList>
#include <QMap>
#include <QPair>
#include <QString>
#include <optional>

#include "app/core/paramlist.h"

class QIODevice;

using NamedParams = QList<QPair<QString, ParamList>>;

// All values read from a document are strings.
struct Script {
    QString name;
    NamedParams actions;  // by script name, whether the program has such an action or not
    NamedParams formats;  // write options; the names come back in upper case
    ParamList output, options;

    // An old text script has actions only, and of their values only those that existed then.
    bool isLegacy = false;
    QMap<int, QString> skippedLines;  // the operations without a counterpart, by line
};

// A closed device is opened and left open. Returns false if writing fails or XML cannot represent a name or a
// value; an existing file is then left unchanged.
bool saveScript(QIODevice& device, const Script& script);
bool saveScript(const QString& path, const Script& script);

// Returns nothing for unreadable input or one that is not a script. Of a damaged script, returns the part
// before the damage.
std::optional<Script> loadScript(QIODevice& device);
std::optional<Script> loadScript(const QString& path);  // old text scripts too
