// The interface of output destinations other than a plain folder.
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
        bool replaceSources;  // the source files will be deleted after delivery
    };

    virtual const char* folderPrefix() const { return "Pexolt_convert_"; }

    // Asks what can be asked before the conversion, which may take all night. False if the user declines.
    virtual bool confirm(bool /*replacesSources*/, QWidget* /*window*/) { return true; }
    // Returns when done; the GUI stays responsive meanwhile. "window" is the parent for dialogs. Without one
    // nobody is there: no dialog opens, and the stored answers hold.
    virtual Delivery deliver(const Outputs& outputs, QWidget* window) = 0;
    virtual void abort() = 0;

signals:
    void message(const QString& text);  // for the log
    void uploaded(const QString& path);
    void progress(int percent);  // emitted by targets without a dialog
    void aborted();
};
