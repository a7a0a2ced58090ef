// Information passed between a run and its actions. All actions on one picture share a context.
#pragma once

#include <QCoreApplication>
#include <QStringList>
#include <atomic>

struct ProcessContext {
    int index;           // of the output, from 1
    QString outputName;  // without its folder

    // How the picture is going to be saved. The preview sets only the format and keepsProfile.
    struct Output {
        int format = -1;
        bool keepsIptc = true, keepsXmp = true, keepsProfile = true;  // by the user's options
    } output = {};

    // What the actions report besides the changed picture. Messages are already translated.
    struct Outcome {
        QString failure;                   // why the last action failed, if it gave a reason
        QStringList notices;               // each is logged once in a run
        bool hasRemovedThumbnail = false;  // saving must not create a new thumbnail
        bool hasRemovedXmp = false;        // nor new XMP
        bool hasConvertedProfile = false;  // the user chose the colour space; saving must not convert it
    };
    mutable Outcome outcome = {};

    // Null, or true once the result is no longer wanted. Reading another picture may take minutes.
    const std::atomic<bool>* stop = nullptr;

    // return context.fail(translated("The watermark could not be read"));
    bool fail(const QString& reason) const
    {
        outcome.failure = reason;
        return false;
    }
    // For a script value that is below the minimum of the panel.
    bool failBelowRange() const
    {
        return fail(QCoreApplication::translate("Convert", "The value is too small"));
    }
};
