// What has become of the files that were given to a target.
#pragma once

#include <QString>

struct Delivery {
    enum State {
        Failed,     // also declined, cancelled, or done only in part
        Delivered,  // every file is in the finished archive, or confirmed by the server
        PassedOn,   // another program has got copies, and nobody learns whether they arrive
    };

    static Delivery failed(const QString& reason) { return {Failed, reason, {}, {}}; }
    static Delivery delivered(const QString& folder = {}) { return {Delivered, {}, folder, {}}; }
    static Delivery packed(const QString& folder, const QString& archive)
    {
        return {Delivered, {}, folder, archive};
    }
    static Delivery passedOn(const QString& folder) { return {PassedOn, {}, folder, {}}; }

    State state = Failed;
    QString reason;   // of a failure; empty when the user has given up
    QString folder;   // where the files now lie on this computer, if they do
    QString archive;  // the path of the one that holds them there
};
