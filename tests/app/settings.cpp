// What one start writes the next one reads, and what nobody could have written gives the defaults.
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <QApplication>
#include <QDir>
#include <QFile>
#include <QFont>
#include <QTemporaryDir>
#include <functional>

#include "app/core/colorsetting.h"
#include "app/core/fileformat.h"
#include "app/core/generalsettings.h"
#include "app/core/languagecombobox.h"
#include "app/core/rawfiles.h"
#include "app/core/settingshelper.h"
#include "app/core/settingsstore.h"
#include "app/core/tvksettings.h"
#include "app/core/viewsettings.h"
#include "app/platform/fileattribute.h"
#include "app/platform/trash.h"
#include "app/platform/userfolder.h"

namespace {

// The program with the library, in a home of its own.
class Program : public testing::Environment {
    void SetUp() override
    {
        // The home has to change before the application and the library start, so that what they
        // look up through it lies in the temporary folder.
        qputenv("HOME", QFile::encodeName(m_home.path()));
        // Where these are set they win over HOME, and settings and data would end up outside the
        // temporary home.
        qunsetenv("XDG_CONFIG_HOME");
        qunsetenv("XDG_DATA_HOME");
        m_application = std::make_unique<QApplication>(m_count, m_arguments);
        tvkInitLibraryEx(true);
    }
    void TearDown() override
    {
        // Taken down in the reverse order of SetUp: the settings go while the library and the
        // application still exist.
        MySingleton<TVKSettings>::destroy();
        MySingleton<GeneralSettings>::destroy();
        tvkExitLibrary();
        m_application.reset();
    }

    QTemporaryDir m_home;
    // QApplication keeps a reference to the count and the pointer to the arguments, so they are
    // members, declared before the application and thus destroyed after it.
    int m_count = 1;
    char m_name[5] = "test";
    char* m_arguments[2] = {m_name, nullptr};
    std::unique_ptr<QApplication> m_application;
};

testing::Environment* const program = testing::AddGlobalTestEnvironment(new Program);

class Settings : public testing::Test {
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

// Fills `to` with what a new settings object writes after it has read `from`.
struct Kind {
    const char* name;
    // Each call builds its settings object anew, so nothing read in one pass can leak into the
    // next.
    std::function<void(QSettings& from, QSettings& to)> pass;
    QStringList fixedKeys;  // written the same whatever was read
};

const Kind kinds[] = {
    {"general",
     [](QSettings& from, QSettings& to) {
         GeneralSettings settings;
         settings.load(from);
         settings.save(to);
     },
     {"General/version"}},
    {"load",
     [](QSettings& from, QSettings& to) {
         TVKLoadSettings settings;
         settings.load("Load", from);
         settings.save("Load", to);
     },
     {"Load/useGamma", "Load/useSharpen"}},
    {"save",
     [](QSettings& from, QSettings& to) {
         TVKSaveSettings settings;
         settings.load("Save", from);
         settings.save("Save", to);
     },
     {}},
    {"viewer",
     [](QSettings& from, QSettings& to) {
         ViewSettings settings;
         settings.load(from);
         settings.save(to);
     },
     {}},
};

// Gives a value that differs from the given one but should still be accepted by the reader, so
// that it has to come back unchanged.
QVariant another(const QVariant& value)
{
    switch (value.userType()) {
        case QMetaType::Bool:
            return !value.toBool();
        case QMetaType::Int:
            // 80 becomes 79, which keeps an option at the top of its range valid; 0 becomes 1 and
            // so does not turn negative.
            return value.toInt() ? value.toInt() - 1 : 1;
        case QMetaType::UInt:
            return value.toUInt() + 4;
        case QMetaType::Float:
            // A quarter is an exact binary fraction: 1 becomes exactly 1.25, and no rounding
            // upsets the comparison.
            return QVariant::fromValue(value.toFloat() + 0.25f);
        case QMetaType::Double:
            return value.toDouble() + 0.25;
        case QMetaType::QSize:
            return value.toSize() + QSize(1, 2);
        case QMetaType::QRect:
            return QRect(1, 2, 3, 4);
        case QMetaType::QFont:
            return QFont("Another", 33);
        case QMetaType::QVariantMap:
            return QVariantMap{{"4", 1024}};
        case QMetaType::QByteArray:
            return QByteArray("other");
        default: {
            QStringList words = value.toString().split(' ');  // of a text, or the levels of a colour
            // Even an empty text splits into one empty word, so there is a first one to replace:
            // "" becomes "7", and "255 0 0" becomes "7 0 0".
            words[0] = "7";
            return words.join(' ');
        }
    }
}

typedef QMap<QString, QVariant> Values;

Values valuesOf(const QSettings& store)
{
    Values values;
    for (const QString& key : store.allKeys())
        values[key] = store.value(key);
    return values;
}

// Goes by the expected keys. One that the values lack reads as an invalid QVariant and is listed,
// while a key found only in the values is not looked at. An empty result means agreement.
std::string differences(const Values& values, const Values& expected)
{
    QStringList keys;
    for (const QString& key : expected.keys()) {
        if (values[key] != expected[key])
            keys.append(key);
    }
    return keys.join(' ').toStdString();
}

}  // namespace

TEST_F(Settings, EachValueIsReadBackAlone)
{
    for (const Kind& kind : kinds) {
        QSettings from(path("from"), QSettings::IniFormat), to(path("to"), QSettings::IniFormat);
        from.clear();
        to.clear();
        kind.pass(from, to);
        const Values defaults = valuesOf(to);
        // Without this bound an empty store would let the loop below pass with nothing tested.
        ASSERT_GT(defaults.size(), 50) << kind.name;

        for (const QString& key : defaults.keys()) {
            // Just one key gets stored, so the others must come out as defaults; a reader that
            // mixes up two keys shows here.
            Values changed = defaults;
            changed[key] = another(defaults[key]);
            from.clear();
            from.setValue(key, changed[key]);
            kind.pass(from, to);
            EXPECT_EQ(differences(valuesOf(to), kind.fixedKeys.contains(key) ? defaults : changed), "")
                << key.toStdString();
        }
    }
}
