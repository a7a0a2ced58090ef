// What an action is told about the run, and what it tells the run. All actions on a picture share one.
#pragma once

#include <QCoreApplication>
#include <QStringList>

struct ProcessContext {
    int index;           // of the output, from 1; 0 in the preview
    QString outputName;  // without its folder

    // What the save is going to do. The preview is told the format and the profile's fate.
    struct Output {
        int format = -1;
        bool keepsIptc = true, keepsXmp = true, keepsProfile = true;  // by the user's options
    } output = {};

    // What the actions did beside changing the picture. Texts come translated.
    struct Outcome {
        QString failure;                   // why the last action answered false, if it says so
        QStringList notices;               // each is logged once in a run
        bool hasRemovedThumbnail = false;  // the save makes no new one
        bool hasConvertedProfile = false;  // the numbers are the user's choice, and the save leaves them
    };
    mutable Outcome outcome = {};

    // return context.fail(translated("The watermark could not be read"));
    bool fail(const QString& reason) const
    {
        outcome.failure = reason;
        return false;
    }
    // For a value of a script that lies below the panel's range.
    bool failBelowRange() const
    {
        return fail(QCoreApplication::translate("Convert", "The value is too small"));
    }
};
