/*
 * Gives each test a temporary folder that vanishes with it, and helpers to name and fill files in
 * there.
 */
#pragma once

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

class Folder : public testing::Test {
protected:
    QString path(const QString& name) const { return m_folder.filePath(name); }

    void write(const QString& name, const QByteArray& bytes)
    {
        QFile file(path(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    }

    QTemporaryDir m_folder;
};
