#include <gtest/gtest.h>

#include <QApplication>
#include <QFile>
#include <QTemporaryDir>
#include <memory>

#include "app/core/generalsettings.h"
#include "app/core/tvksettings.h"

// Qt then throws std::bad_alloc as it does without the sanitizer.
extern "C" const char* __asan_default_options()
{
    return "allocator_may_return_null=1";
}

namespace {

// The program with the library, in a home of its own.
class Program : public testing::Environment {
    void SetUp() override
    {
        qputenv("HOME", QFile::encodeName(m_home.path()));
        qunsetenv("XDG_CONFIG_HOME");
        qunsetenv("XDG_DATA_HOME");
        m_application = std::make_unique<QApplication>(m_count, m_arguments);
        tvkInitLibraryEx(true);
    }
    void TearDown() override
    {
        MySingleton<TVKSettings>::destroy();
        MySingleton<GeneralSettings>::destroy();
        tvkExitLibrary();
        m_application.reset();
    }

    QTemporaryDir m_home;
    int m_count = 1;
    char m_name[5] = "test";
    char* m_arguments[2] = {m_name, nullptr};
    std::unique_ptr<QApplication> m_application;
};

testing::Environment* const program = testing::AddGlobalTestEnvironment(new Program);

}  // namespace
