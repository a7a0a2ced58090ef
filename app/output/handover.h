// Takes the outputs of one run from a temporary folder to their target.
//
// No picture is lost: sources are deleted only when the target has confirmed every output. Otherwise they all
// stay, and so does the folder, which the log then names.
#pragma once

#include <QTemporaryDir>

#include "app/convert/convertthread.h"
#include "app/output/outputtarget.h"
#include "app/output/transfer/task.h"

class HandOver : public QObject {
    Q_OBJECT

public:
    explicit HandOver(std::unique_ptr<OutputTarget> target);

    bool hasFolder() const { return m_folder.isValid(); }
    void redirect(ConvertJob& job);  // into the folder, deleting nothing

    // After a run that has saved these outputs. Returns at the end; the interface stays alive meanwhile.
    Delivery run(const QStringList& outputs, const QVector<SourceFile>& sourcesToDelete, QWidget* window);
    void abort();  // also before run

signals:
    void message(const QString& text);  // for the log
    void uploaded(const QString& path);
    void progress(int percent);

private:
    QString folder() const { return m_folder.path() + '/'; }
    Delivery deliver(const QStringList& outputs, bool replaceSources, QWidget* window);
    void deleteSources(const QVector<SourceFile>& sources);

    const std::unique_ptr<OutputTarget> m_target;
    QTemporaryDir m_folder;
    bool m_useRecycleBin = true;
    Task m_task;
};
