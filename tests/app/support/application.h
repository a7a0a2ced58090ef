// The QApplication for a whole test program, with a temporary home folder.
#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <QFile>
#include <QProcessEnvironment>
#include <QRegularExpression>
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
        forgetDesktop();
        for (const char* const folder : {"HOME", "XDG_RUNTIME_DIR"})
            qputenv(folder, QFile::encodeName(m_home.path()));
        // Platforms without a desktop take whatever style is installed.
        QApplication::setStyle("fusion");
        m_application = std::make_unique<QApplication>(m_count, m_arguments);
    }
    void TearDown() override { m_application.reset(); }

    // The developer's own look, scale and language would change the results.
    static void forgetDesktop()
    {
        const QRegularExpression settings("^(QT_(?!QPA_PLATFORM$)|XDG_|LC_|LANGUAGE$)");
        for (const QString& name : QProcessEnvironment::systemEnvironment().keys().filter(settings))
            qunsetenv(name.toLatin1());
    }

    QTemporaryDir m_home;
    int m_count = 1;
    char m_name[5] = "test";
    char* m_arguments[2] = {m_name, nullptr};
    std::unique_ptr<QApplication> m_application;
};

inline testing::Environment* const applicationEnvironment =
    testing::AddGlobalTestEnvironment(new ApplicationEnvironment);
