// The QApplication for a whole test program, with a temporary home folder.
#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <QFile>
#include <QTemporaryDir>
#include <memory>
#include <ostream>

inline void PrintTo(const QString& text, std::ostream* out)
{
    *out << '"' << text.toStdString() << '"';
}

class ApplicationEnvironment : public testing::Environment {
    void SetUp() override
    {
        qputenv("HOME", QFile::encodeName(m_home.path()));
        for (const char* const folder : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"})
            qunsetenv(folder);
        m_application = std::make_unique<QApplication>(m_count, m_arguments);
    }
    void TearDown() override { m_application.reset(); }

    QTemporaryDir m_home;
    int m_count = 1;
    char m_name[5] = "test";
    char* m_arguments[2] = {m_name, nullptr};
    std::unique_ptr<QApplication> m_application;
};

inline testing::Environment* const applicationEnvironment =
    testing::AddGlobalTestEnvironment(new ApplicationEnvironment);
