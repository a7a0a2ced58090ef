// What the whole program stands on comes up with the user's settings and goes down with them written.
#include "app/main/startup.h"

#include <QCoreApplication>
#include <QDir>
#include <QLocale>
#include <QSettings>
#include <QTemporaryDir>
#include <QtEndian>
#include <clocale>

#include "app/convert/loadsource.h"
#include "app/core/settings/changedsettings.h"
#include "app/core/settings/generalsettings.h"
#include "app/core/settings/settingshelper.h"
#include "app/core/settings/tvksettings.h"
#include "app/platform/userfolder.h"
#include "libtvk/api/formats.h"
#include "tests/app/support/files.h"

namespace {

const QStringList noArguments = {"ravinex"};

QString userStore()
{
    return userConfigFolder() + "ravinex.ini";
}

// The highest byte comes first, so number('x') gives the bytes 0, 0, 0 and 120.
QByteArray number(quint32 value)
{
    QByteArray bytes(4, 0);
    qToBigEndian(value, bytes.data());
    return bytes;
}

// One byte of tag, four of length, then the content: two bytes of content make a section of seven.
QByteArray section(char tag, const QByteArray& content)
{
    return tag + number(quint32(content.size())) + content;
}

// A compiled translation file, which gives its name for the text "x".
void addTranslation(const QDir& folder, const QString& name)
{
    const char hashes = 0x42, messages = 0x69, translation = 3, end = 1;
    QByteArray text;
    // The text is UTF-16 with the high byte first, so "pexolt_de" becomes 18 bytes. The zero as
    // high byte limits names to Latin-1.
    for (const QChar c : name)
        text += QByteArray(1, 0) + c.toLatin1();
    QFile file(folder.filePath(name + ".qm"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    // The first section pairs the hash of the source text with the offset of its message. A text
    // of one letter hashes to its own code, and the only message lies at offset 0.
    file.write(QByteArray::fromHex("3cb86418caef9c95cd211cbf60a1bddd") +
               section(hashes, number('x') + number(0)) +
               section(messages, section(translation, text) + end));
}

}  // namespace

TEST(Startup, ReadsWhatTheLastOneWrote)
{
    // The first round has to find no file, so that it sees the defaults 20 and 80.
    QFile::remove(userStore());
    for (const int recent : {20, 7}) {
        // Writes the settings when it goes out of scope at the end of the round; the second round
        // then reads 7 and 95.
        const Startup startup(noArguments);
        GeneralSettings& general = MySingleton<GeneralSettings>::instance();
        TVKSaveSettings& save = MySingleton<TVKSettings>::instance().save;
        EXPECT_EQ(general.maxRecent, recent);
        EXPECT_EQ(save.JPEGQuality, recent == 7 ? 95 : 80);
        general.maxRecent = 7;
        save.JPEGQuality = 95;
        EXPECT_GE(tvkFormatGetIndex("jpeg"), 0);
        EXPECT_STREQ(localeconv()->decimal_point, ".");
    }
    EXPECT_EQ(QSettings(userStore(), QSettings::IniFormat).value("General/version").toString(),
              programVersion);
}

TEST(Startup, TheLastWindowToCloseBringsNothingBack)
{
    const Startup startup(noArguments);
    QSettings& store = MySingleton<GeneralSettings>::instance().store();
    int mine = 1, shared = 1;
    const auto save = [&] {
        SettingsHelper group("Any");
        group.setValue("mine", mine);
        group.setValue("shared", shared);
        group.setValue("new", 1);
    };
    save();
    store.remove("Any/new");
    // Takes note of what save writes at this point, so that write() can tell what changed here:
    // "mine" went from 1 to 3 and is written, "shared" is still 1 here and leaves the other
    // window's 2 alone, and "new", which the store lacks, is written although its value is the
    // same.
    ChangedSettings settings(save);
    store.setValue("Any/shared", 2);  // another window
    mine = 3;
    settings.write();
    EXPECT_EQ(store.value("Any/mine"), 3);
    EXPECT_EQ(store.value("Any/shared"), 2);
    EXPECT_EQ(store.value("Any/new"), 1);
}

TEST(Startup, SidecarsThatAreSwitchedOffReachNoOutput)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("photo.png");
    QImage picture(1, 1, QImage::Format_RGB32);
    picture.fill(Qt::red);
    ASSERT_TRUE(picture.save(path));
    ASSERT_TRUE(QFile::copy(path, folder.filePath("photo.xmp")));  // any bytes do
    for (const bool isOn : {false, true}) {
        QSettings store(userStore(), QSettings::IniFormat);
        store.setValue("Keywords/sidecarPNG", isOn);
        // Brings the value into the file before Startup reads it.
        store.sync();
        const Startup startup(noArguments);
        const SourcePicture source = loadSource(path, MySingleton<TVKSettings>::instance().load, {false});
        ASSERT_FALSE(source.bitmap.isNull());
        EXPECT_EQ(tvkMetadataGetConst(source.bitmap.metadata(), tvkMetaXmp) != nullptr, isOn);
    }
}

TEST(Startup, SpeaksTheUsersLanguage)
{
    const QDir folder(QCoreApplication::applicationDirPath() + "/language");
    ASSERT_TRUE(folder.mkpath("."));
    // "qt_fr" has no counterpart for the program itself, so French must leave the text as it is.
    for (const char* const name : {"pexolt_de", "qt_fr", "pexolt_pt"})
        addTranslation(folder, name);
    const QLocale locale;
    QLocale::setDefault(QLocale("pt_BR"));

    // A region falls back on its language ("de_AT" finds "pexolt_de"), an empty setting follows
    // the locale set above, and a language given as argument wins over the setting. Where no
    // translation applies, translate returns the source text "x".
    const struct {
        const char *stored, *argument, *found;
    } cases[] = {
        {"de", "", "pexolt_de"}, {"de_AT", "", "pexolt_de"}, {"", "", "pexolt_pt"}, {"fr", "", "x"},
        {"en", "", "x"},         {"de", "-EN", "x"},
    };
    for (const auto& example : cases) {
        QSettings store(userStore(), QSettings::IniFormat);
        store.setValue("Start/language", example.stored);
        store.sync();
        const Startup startup(noArguments + QStringList(example.argument));
        EXPECT_EQ(QCoreApplication::translate("Any", "x").toStdString(), example.found)
            << example.stored << example.argument;
    }
    // The default locale and the folder beside the program outlive the test, so one is restored
    // and the other removed.
    QLocale::setDefault(locale);
    QDir(folder).removeRecursively();
}
