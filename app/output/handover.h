// Takes the outputs of one run from a temporary folder to their target.
//
// No picture is lost: sources are deleted only after the target has confirmed every output. Otherwise all
// sources are kept, and the log names the folder that holds the outputs.
#pragma once

#include "app/convert/convertthread.h"
#include "app/output/outputtarget.h"
#include "app/output/transfer/task.h"
#include "app/output/waitingfolder.h"

class HandOver : public QObject {
    Q_OBJECT

public:
    explicit HandOver(std::unique_ptr<OutputTarget> target);

    bool hasFolder() const { return m_folder.isValid(); }
    bool confirm(const ConvertJob& job, QWidget* window)
    {
        return m_target->confirm(job.deleteSource, window);
    }
    void redirect(ConvertJob& job);  // makes the job write to the folder and defer deleting sources

    // Delivers the outputs of a finished run. Returns when done; the GUI stays responsive meanwhile.
    Delivery run(const QStringList& outputs, const QVector<SourceFile>& sourcesToDelete, QWidget* window);
    void abort();  // may also be called before run()

signals:
    void message(const QString& text);  // for the log
    void uploaded(const QString& path);
    void progress(int percent);

private:
    QString folder() const { return m_folder.path() + '/'; }
    Delivery deliver(const QStringList& outputs, bool replaceSources, QWidget* window);
    int deleteSources(const QVector<SourceFile>& sources);  // returns how many are left

    const std::unique_ptr<OutputTarget> m_target;
    WaitingFolder m_folder;
    bool m_useRecycleBin = true;
    Task m_task;
};
