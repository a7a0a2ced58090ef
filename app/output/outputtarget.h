// Where the outputs of a run go when that is no folder.
#pragma once

#include <QObject>
#include <QStringList>

#include "app/output/delivery.h"

class OutputTarget : public QObject {
    Q_OBJECT

public:
    struct Outputs {
        QString folder;  // ends with "/"
        QStringList files;
        bool replaceSources;  // these are deleted after a delivery
    };

    virtual const char* folderPrefix() const { return "Pexolt_convert_"; }

    // Returns at the end; the interface stays alive meanwhile. Dialogs open over the window.
    virtual Delivery deliver(const Outputs& outputs, QWidget* window) = 0;
    // For targets that work without a dialog, which would have its own button for it.
    virtual void abort() {}

signals:
    void message(const QString& text);  // for the log
    void uploaded(const QString& path);
    void progress(int percent);  // of targets without a dialog
};
