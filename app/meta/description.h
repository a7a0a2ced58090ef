// File comments, stored in a folder's "descript.ion" file: one line per file, with its name and comment.
#pragma once

#include <QHash>
#include <QString>

class Description {
public:
    explicit Description(const QString& folder);  // an empty string reads nothing

    // If the path includes a folder other than the current one, that folder's comment file is loaded first.
    QString get(const QString& path);
    // An empty text removes the comment. With openFolder, the path's folder becomes the current one. Returns
    // false, leaving the comment file unchanged, if it could not be written.
    bool set(const QString& path, const QString& text, bool openFolder);

    // The current comment of a file. Cached per thread until the comment file changes or the folder differs.
    static QString commentOf(const QString& path);

    static bool s_useUtf8;  // otherwise the locale's codec

private:
    void read(const QString& folder);

    QString m_folder;
    QHash<QString, QString> m_comments;
};
