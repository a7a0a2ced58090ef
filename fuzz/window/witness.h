// Counts what the runs of a window do, in lines like "COUNT pictures saved 3", and ends the program when a
// picture is saved damaged or lost: when a file's content is nowhere any more, not in the trash either,
// unless a whole picture has taken its name as the user wanted.
#pragma once

#include <QMap>
#include <QObject>

#include "tests/app/support/picturefolder.h"

class BatchRun;
class DlgConvert;

class Witness : public QObject {
public:
    explicit Witness(const DlgConvert& window);

    // What the user himself deletes or damages is not lost.
    static void keepCopy(const QString& file);

    // Some counts are for the members of a group, like "format png".
    static QStringList groups();
    static QStringList names(const QString& group);

private:
    void onBegan(const BatchRun* run);
    void onEnded(const BatchRun* run);
    void look(bool mayReplace);

    const PictureFolder m_place{QDir::currentPath()};
    QMap<QString, QByteArray> m_files;  // as they were at the last look
    bool m_mayReplace = true;           // the run under way, files that exist
};
