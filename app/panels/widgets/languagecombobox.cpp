/*
 * Fills the box with an automatic entry, English and the translation files found in the language
 * folder, and reports the choice. Each entry keeps its language code as data, and selection,
 * currentLanguage and languageChanged go by that code, not by the title. The code comes from the
 * file's name and also leads to the flag's picture and to the line in the table of languages.
 */
#include "app/panels/widgets/languagecombobox.h"

#include <QCoreApplication>
#include <QDir>
#include <QTranslator>

#include "app/core/resourcepath.h"

namespace {

// Each translation file supplies its language's native name by translating the English name here.
const struct {
    // Must equal the part of the file name between prefix and extension, including case.
    const char* code;
    // Serves as the key for the lookup in the translation file and as the title if that finds
    // nothing.
    const char* name;
} languages[] = {
    {"bg", QT_TRANSLATE_NOOP("Language", "Bulgarian")},
    {"ca", QT_TRANSLATE_NOOP("Language", "Catalan")},
    {"cs", QT_TRANSLATE_NOOP("Language", "Czech")},
    {"da", QT_TRANSLATE_NOOP("Language", "Danish")},
    {"de", QT_TRANSLATE_NOOP("Language", "German")},
    {"el_GR", QT_TRANSLATE_NOOP("Language", "Greek")},
    {"en_US", QT_TRANSLATE_NOOP("Language", "English")},
    {"es", QT_TRANSLATE_NOOP("Language", "Spanish")},
    {"et", QT_TRANSLATE_NOOP("Language", "Estonian")},
    {"eu", QT_TRANSLATE_NOOP("Language", "Basque")},
    {"fi", QT_TRANSLATE_NOOP("Language", "Finnish")},
    {"fr", QT_TRANSLATE_NOOP("Language", "French")},
    {"gl", QT_TRANSLATE_NOOP("Language", "Galician")},
    {"hu", QT_TRANSLATE_NOOP("Language", "Hungarian")},
    {"hy", QT_TRANSLATE_NOOP("Language", "Armenian")},
    {"il", QT_TRANSLATE_NOOP("Language", "Hebrew")},
    {"it", QT_TRANSLATE_NOOP("Language", "Italian")},
    {"ja", QT_TRANSLATE_NOOP("Language", "Japanese")},
    {"ka", QT_TRANSLATE_NOOP("Language", "Georgian")},
    {"ko", QT_TRANSLATE_NOOP("Language", "Korean")},
    {"mk", QT_TRANSLATE_NOOP("Language", "Macedonian")},
    {"nb", QT_TRANSLATE_NOOP("Language", "Norwegian")},
    {"nl", QT_TRANSLATE_NOOP("Language", "Dutch")},
    {"pl", QT_TRANSLATE_NOOP("Language", "Polish")},
    {"pt", QT_TRANSLATE_NOOP("Language", "Portuguese - Portugal")},
    {"pt_BR", QT_TRANSLATE_NOOP("Language", "Portuguese - Brazil")},
    {"pt_PT", QT_TRANSLATE_NOOP("Language", "Portuguese - Portugal")},
    {"ro", QT_TRANSLATE_NOOP("Language", "Romanian")},
    {"ru", QT_TRANSLATE_NOOP("Language", "Russian")},
    {"sk", QT_TRANSLATE_NOOP("Language", "Slovak")},
    {"sl", QT_TRANSLATE_NOOP("Language", "Slovenian")},
    {"sr", QT_TRANSLATE_NOOP("Language", "Serbian")},
    {"sv", QT_TRANSLATE_NOOP("Language", "Swedish")},
    {"tr", QT_TRANSLATE_NOOP("Language", "Turkish")},
    {"tw", QT_TRANSLATE_NOOP("Language", "Traditional Chinese")},
    {"uk", QT_TRANSLATE_NOOP("Language", "Ukrainian")},
    {"uk_UA", QT_TRANSLATE_NOOP("Language", "Ukrainian")},
    {"zh", QT_TRANSLATE_NOOP("Language", "Simplified Chinese")},
};

const char filePrefix[] = "pexolt_";

QIcon flagOf(const QString& code)
{
    return QIcon(":/pexolt/Resources/lang_" + code + ".svg");
}

// The language's native name and the translator's name, both read from the translation file.
QString titleOf(const QString& code)
{
    for (const auto& language : languages) {
        if (code != language.code)
            continue;
        // This translator is never installed, so reading a title does not change the language of
        // the interface.
        QTranslator translator;
        translator.load(filePrefix + code, resourcePath(resourceLanguage));
        const QString ownName = translator.translate("Language", language.name);
        const QString credit = translator.translate("Language", "your name");
        // For "de" this gives "[de] Deutsch" if the file translates the name so, otherwise "[de]
        // German".
        const QString title = QString("[%1] ").arg(code) + (ownName.isEmpty() ? language.name : ownName);
        return credit.isEmpty() ? title : title + ',' + credit;
    }
    // A file whose code is not in the table is still offered, with the bare code as its title.
    return code;
}

}  // namespace

LanguageComboBox::LanguageComboBox(QWidget* parent) : QComboBox(parent)
{
    connect(this, QOverload<int>::of(&QComboBox::currentIndexChanged), this,
            &LanguageComboBox::onCurrentIndexChanged);
}

void LanguageComboBox::init(const QString& current)
{
    // Signals are not blocked: clearing and filling change the current index, so languageChanged
    // can be emitted before the final choice is made.
    clear();
    addItem(QCoreApplication::translate("Language", "<Autodetect>"), QString());
    // Added by hand, so that English is offered even if no translation file is installed.
    addItem(flagOf("en"), "[en] English", "en");

    const QDir folder(resourcePath(resourceLanguage), QString(filePrefix) + "*.qm",
                      QDir::Name | QDir::IgnoreCase, QDir::Files);
    for (const QString& file : folder.entryList()) {
        const QString name = file.left(file.lastIndexOf('.'));
        // The prefix is cut off by its length, because a code may hold an underscore itself: a
        // file ending in "pt_BR.qm" gives "pt_BR".
        const QString code = name.mid(int(strlen(filePrefix)));
        addItem(flagOf(code), titleOf(code), code);
    }
    // A code that is not in the list gives -1, which becomes 0, the automatic entry.
    setCurrentIndex(qMax(0, findData(current)));
}

QString LanguageComboBox::currentLanguage() const
{
    return currentData().toString();
}

void LanguageComboBox::onCurrentIndexChanged(int)
{
    emit languageChanged(currentLanguage());
}
