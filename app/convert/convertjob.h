// Everything that one run needs. The run works on a copy.
#pragma once

#include <QHash>
#include <QString>
#include <QStringList>

#include "app/convert/actions/processbase.h"
#include "app/core/settings/tvksettings.h"

// The numbers are stored in scripts and settings.
enum OverwriteMode { overwriteReplace, overwriteAsk, overwriteSkip, overwriteRename };
enum CaseMode {
    caseUnchanged,
    caseLower,
    caseUpper,
    caseNameLower,
    caseNameUpper,
    caseExtensionLower,
    caseExtensionUpper,
    caseNameWords,  // and the extension in lower case
};

// What the user sets for a run, and the run takes as it is.
struct ConvertOptions {
    TVKSaveSettings save;
    QString nameTemplate;
    int caseMode = caseUnchanged, startIndex = 1;
    int overwriteMode = overwriteAsk;
    bool keepDate = false, keepMetadata = true, keepColorProfile = false;
    bool keepFolders = false, keepParentFolder = false, keepExtension = false;
    bool deleteSource = false;
    bool multipage = false;  // pages of one file stay together where the format can
    bool allPages = false;
};

struct ConvertJob : ConvertOptions {
    QStringList inputs;
    TVKLoadSettings load;
    ActionList actions;
    int format = -1;  // -1 keeps each file's own
    // The output folder. Empty means the source's folder, and a bare name a subfolder of that. Other relative
    // paths start at the folder of the first input.
    QString folder;
    bool useRecycleBin = true;
    // The outputs are still to be packed or sent: the run only lists the sources.
    bool defersDeletion = false;
    // Folders that others may write to, each with the one that it was when its files were found (LinkGuard).
    QHash<QString, QString> hotFolders;
};
