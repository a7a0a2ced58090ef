// Comments of files, kept in a file "descript.ion" of their folder: a line for each, its name and its
// comment.
#pragma once

#include <QHash>
#include <QString>

class Description {
public:
    explicit Description(const QString& folder);  // an empty folder reads nothing

    // A path with a "/" first reads its own folder's file, unless that is the one held.
    QString get(const QString& path);
    // An empty text removes the comment. With openFolder the path's folder becomes the one held. False when
    // the file could not be written; it is then as it was.
    bool set(const QString& path, const QString& text, bool openFolder);

    // As the folder's file says now. It is read again only when it changes, or another folder is asked for.
    static QString commentOf(const QString& path);

    static bool s_useUtf8;  // otherwise the locale's codec

private:
    void read(const QString& folder);

    QString m_folder;
    QHash<QString, QString> m_comments;
};
