// A folder of its own for each test.
#pragma once

#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>
#include <string>

class Files : public testing::Test {
protected:
    QString path(const QString& name) const { return QDir(m_folder.path()).filePath(name); }

    void write(const QString& file, const std::string& content) const
    {
        QFile out(path(file));
        ASSERT_TRUE(out.open(QIODevice::WriteOnly)) << out.fileName().toStdString();
        ASSERT_EQ(out.write(content.data(), qint64(content.size())), qint64(content.size()));
    }

    std::string read(const QString& file) const
    {
        QFile in(path(file));
        return in.open(QIODevice::ReadOnly) ? in.readAll().toStdString() : "(no file)";
    }

    // All of them, hidden ones too.
    std::string names() const
    {
        return QDir(m_folder.path())
            .entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot)
            .join(' ')
            .toStdString();
    }

    QTemporaryDir m_folder;
};
