/*
 * Translates paths between Qt's strings and the byte strings of the base class, in the encoding
 * that Qt uses for file names.
 */
#include "app/core/files/safewrite.h"

#include <QFile>

bool SafeWrite::begin(const QString& target)
{
    m_target = target;
    return SafeFile::begin(QFile::encodeName(target).toStdString());
}

bool SafeWrite::rename(const QString& target)
{
    const bool isDone = SafeFile::rename(QFile::encodeName(target).toStdString());
    if (isDone)
        m_target = target;
    return isDone;
}

QString SafeWrite::path() const
{
    return QFile::decodeName(SafeFile::path().c_str());
}

QString SafeWrite::replacedFile() const
{
    return QFile::decodeName(SafeFile::replacedFile().c_str());
}

QString SafeWrite::leadingName() const
{
    QString name;
    // Each name replaces the one before, until one ending in "_red.hdr" is held; that one stays.
    for (const std::string& file : names())
        if (!name.endsWith("_red.hdr"))  // a colour picture as three grids
            name = QFile::decodeName(file.c_str());
    return name;
}

bool writeSafely(const QString& path, const std::function<bool(QIODevice& file)>& write)
{
    SafeWrite output;
    if (!output.begin(path))
        return false;
    QFile file(output.path());
    if (!file.open(QIODevice::WriteOnly) || !write(file) || !file.flush())
        return false;
    // The error is read after closing and before the commit, so a failure in closing also prevents
    // the commit, which returns 0 on success.
    file.close();
    return file.error() == QFile::NoError && !output.commit();
}
