/*
 * Sets up the application, the library and the shared settings once before the first test and
 * takes them down after the last. The settings live in a temporary home folder, so a run neither
 * reads nor changes those of the user. Later steps build on earlier ones, and the settings are
 * destroyed in the reverse order of their creation.
 */
#include <gtest/gtest.h>

#include <QApplication>
#include <QFile>
#include <QTemporaryDir>
#include <memory>

#include "app/core/fileformat.h"
#include "app/core/generalsettings.h"
#include "app/core/tvksettings.h"
#include "app/core/viewsettings.h"
#include "app/filelist/itemmodelmanager.h"
#include "app/filelist/mythumbsettings.h"
#include "app/meta/xmpmeta.h"

namespace {

// The program with the library and the lists' settings, in a home of its own.
class Program : public testing::Environment {
    void SetUp() override
    {
        // The home must be set before anything asks for the place of the settings.
        qputenv("HOME", QFile::encodeName(m_home.path()));
        qunsetenv("XDG_CONFIG_HOME");
        qunsetenv("XDG_CACHE_HOME");
        m_application = std::make_unique<QApplication>(m_count, m_arguments);
        tvkInitLibraryEx(true);
        XmpMeta::initStatic();
        QSettings& store = MySingleton<GeneralSettings>::instance().store();
        MySingleton<FileFormat>::instance().load(store);
        MySingleton<TVKSettings>::instance();
        MySingleton<ViewSettings>::instance();
        MySingleton<MyThumbSettings>::instance().load(store);
    }
    void TearDown() override
    {
        MySingleton<ItemModelManager>::destroy();
        MySingleton<MyThumbSettings>::destroy();
        MySingleton<ViewSettings>::destroy();
        MySingleton<TVKSettings>::destroy();
        MySingleton<FileFormat>::destroy();
        MySingleton<GeneralSettings>::destroy();
        XmpMeta::exitStatic();
        tvkExitLibrary();
        m_application.reset();
    }

    QTemporaryDir m_home;
    int m_count = 1;
    char m_name[5] = "test";
    // QApplication keeps referring to the count and the arguments, so they are members that
    // outlive it.
    char* m_arguments[2] = {m_name, nullptr};
    std::unique_ptr<QApplication> m_application;
};

// The test framework takes ownership of the environment and deletes it.
testing::Environment* const program = testing::AddGlobalTestEnvironment(new Program);

}  // namespace
