// The result of handing files to an output target.
#pragma once

#include <QString>

struct Delivery {
    enum State {
        Failed,     // also declined, cancelled, or done only in part
        Delivered,  // every file is in the finished archive, or confirmed by the server
        PassedOn,   // another program was given copies; whether they arrive is unknown
    };

    static Delivery failed(const QString& reason) { return {Failed, reason, {}, {}, {}}; }
    static Delivery delivered(const QString& folder = {}) { return {Delivered, {}, folder, {}, {}}; }
    static Delivery packed(const QString& folder, const QString& archive)
    {
        return {Delivered, {}, folder, archive, {}};
    }
    static Delivery passedOn(const QString& folder) { return {PassedOn, {}, folder, {}, {}}; }

    bool isCancelled() const { return state == Failed && reason.isEmpty(); }

    State state = Failed;
    QString reason;      // why it failed; empty if the user cancelled
    QString folder;      // the local folder that now holds the files, if any; also after a failure
    QString archive;     // the path of the archive that holds them, if any
    QString warning;     // for the log, whether it failed or not
    int notDeleted = 0;  // originals that were to go
};
