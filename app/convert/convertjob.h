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

struct ConvertJob {
    QStringList inputs;
    TVKLoadSettings load;
    TVKSaveSettings save;
    ActionList actions;
    int format = -1;  // -1 keeps each file's own
    // The output folder. Empty means the source's folder, and a bare name a subfolder of that. Other relative
    // paths start at the folder of the first input.
    QString folder;
    QString nameTemplate;
    int caseMode = caseUnchanged;
    int startIndex = 1;
    int overwriteMode = overwriteReplace;
    bool keepDate = false, keepMetadata = true, keepColorProfile = true;
    bool deleteSource = false, useRecycleBin = true;
    bool defersDeletion =
        false;               // the outputs are still to be packed or sent: the run only lists the sources
    bool multipage = false;  // pages of one file stay together where the format can
    bool allPages = false;
    bool keepFolders = false, keepParentFolder = false;
    bool keepExtension = false;
    // Folders that others may write to, each with the one that it was when its files were found (LinkGuard).
    QHash<QString, QString> hotFolders;
};
