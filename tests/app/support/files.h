// A folder of its own for each test.
#pragma once

#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>
#include <string>

#include "tests/app/support/contents.h"

class Files : public testing::Test {
protected:
    QString path(const QString& name) const { return QDir(m_folder.path()).filePath(name); }

    void write(const QString& file, const std::string& content) const { writeFile(path(file), content); }

    std::string read(const QString& file) const
    {
        QFile in(path(file));
        return in.open(QIODevice::ReadOnly) ? in.readAll().toStdString() : "(no file)";
    }

    // All entries of the folder, including hidden ones.
    std::string names() const
    {
        return QDir(m_folder.path())
            .entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot)
            .join(' ')
            .toStdString();
    }

    QTemporaryDir m_folder;
};
