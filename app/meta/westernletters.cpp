#include "app/meta/westernletters.h"

#include <QRegularExpression>
#include <QString>
#include <algorithm>

#include "app/meta/codepages.h"

namespace {

// Words that are common in a language, and that no other language has beside these letters.
const struct {
    const char *letters, *words;
} languages[] = {
    {"äöüßé",
     "der die das den dem des und im am von vom zum zur bei mit für auf ist ein eine nach unser aus"},
    {"àâçèéêëîïôùûüœ",
     "de la les des du une et au aux sur dans pour avec est sont chez notre mon ses son qui que être"},
    {"áéíñóúü", "el los las del de la y en con una un por para que es al mi nuestro desde"},
    {"áâãçéêíóôõúà", "os as um uma em com para por que ao aos dos das nos nas não são meu minha foi"},
    {"àéèìòùî", "la il di della dei delle nel nella al alla che con una per non gli sul sulla dal dalla più"},
    {"äåéöæøüôê",
     "og och på med til till av fra från den det der ved vid hos som er är ett et vår vores en kan har"},
    {"àçèéíïòóúü", "el els les dels de la amb una per al als que des"},
    {"áðéíóúýþæö", "og í við með til frá sem er það eftir fyrir undir yfir úr ekki eða þú ég inn eru"},
    {"éëïóöüèê", "de het een van op bij met voor naar uit aan onze mijn"},
};

// Where people write other languages, letters alone leave a doubt.
const QLocale::Language westernSystems[] = {
    QLocale::C,       QLocale::English,    QLocale::German,          QLocale::French,
    QLocale::Spanish, QLocale::Portuguese, QLocale::Italian,         QLocale::Dutch,
    QLocale::Danish,  QLocale::Swedish,    QLocale::NorwegianBokmal, QLocale::NorwegianNynorsk,
    QLocale::Finnish, QLocale::Icelandic,  QLocale::Catalan,         QLocale::Galician,
    QLocale::Basque,  QLocale::Faroese,    QLocale::Luxembourgish,   QLocale::Irish,
};

// How well a letter goes with its neighbours in Western European words, from 0 to 9, and not in those of
// other languages whose code pages have another letter in its place. Learned from dictionaries and names of
// towns in 28 languages. Letters that most code pages share are missing.
const struct {
    char16_t letter;
    // For no neighbour, "a" to "z", and one of "ãõçñ".
    const char *before, *behind;
} neighbours[] = {
    {u'à', "6467657647527575557567506543", "9466546734337674668676606033"},
    {u'á', "3578767787768886708766756676", "8788558786569884659776705566"},
    {u'â', "4555353274004322403535395616", "4445143545023865460264200014"},
    {u'ã', "4521053266641324202215204016", "4432284241301129300312304034"},
    {u'å', "8570766865668774809765855500", "7665776866559685709885705520"},
    {u'æ', "5195828781769780608980805440", "3185928951569674609692735500"},
    {u'ç', "3833364445244355304326200530", "6943250306022219301208300029"},
    {u'è', "0069709973334751606763557354", "5069907940104741869872708474"},
    {u'ê', "3377646450214544606458825034", "3303140204026794458655645064"},
    {u'ë', "2924294159310119201118100045", "2445355305134444455334455554"},
    {u'ì', "3425244554006203304524300050", "9443320441333434403320400040"},
    {u'í', "4678747772669785709886857654", "9787857761578895658985705464"},
    {u'î', "5822243544441226202226300004", "4413144104325844302254200034"},
    {u'ï', "3640460403045047404046400544", "3157765541425580356762305044"},
    {u'ð', "0510227603101004005213200410", "4474308583814452205725500040"},
    {u'ñ', "5505550505405005004506000400", "0940490558020409000048000000"},
    {u'ò', "5068617755547781607773655164", "7077639741449680858870406044"},
    {u'ô', "4656546565545555607564600404", "6455545004006784507575600004"},
    {u'õ', "0425240315311414303204245207", "0322172323322323301124240024"},
    {u'ø', "6165647664979992409963605540", "5175817951979792609873750950"},
    {u'ù', "4443434436433435303444300440", "8443444044343334403344000040"},
    {u'û', "2444264221234348203410450125", "1434143234315430303254100024"},
    {u'ý', "0340223122022432003410203000", "0552657646823434305665200000"},
    {u'þ', "3021104320233221202520100020", "1344234443921235309314400540"},
    {u'œ', "4255425562454551505553540240", "4441544005442134304658020000"},
};
const int fewestPoints = 10;

int columnOf(QChar neighbour)
{
    static const QString alike = "øoæaßsœoðdþt", ownColumn = "ãõçñ";
    if (!neighbour.isLetter())
        return 0;
    if (ownColumn.contains(neighbour))
        return 27;
    const int place = alike.indexOf(neighbour);
    const QChar plain =
        place >= 0 ? alike[place | 1] : QString(neighbour).normalized(QString::NormalizationForm_D)[0];
    return plain >= 'a' && plain <= 'z' ? plain.unicode() - 'a' + 1 : 0;
}

enum class Fit { Shared, Good, Bad };

Fit fitOf(QChar letter, QChar before, QChar behind)
{
    const auto row = std::find_if(std::begin(neighbours), std::end(neighbours),
                                  [&](const auto& row) { return row.letter == letter; });
    if (row == std::end(neighbours))
        return Fit::Shared;
    const int left = columnOf(before), right = columnOf(behind);
    const bool isAlone = !left && !right && letter != u'œ';  // words of one letter, such as "à"
    return isAlone || row->before[left] + row->behind[right] - 2 * '0' >= fewestPoints ? Fit::Good : Fit::Bad;
}

// Such as in "Müller’s", "l’été", "qu’une", "3º" and, with a space that keeps the line together, "Noël !". In
// the code pages of old Macintosh computers and DOS they were other letters.
QString withoutUsualSigns(QString text)
{
    static const QRegularExpression sign(
        R"((?<=\b\p{L}|\b\p{L}{2}|qu|ll|nt|rd|st|gl)’(?=[aeiouhyàâéèêîô])|’(?=(s|t|d|m|re|ve|ll)\b)|)"
        R"((?<=\d|\b[NM])[ªº](?!\p{L})|(?<=[\d«])\xA0|\xA0(?=[:;!?»%]))",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    return text.replace(sign, " ");
}

bool hasWord(QString text, const QString& words)
{
    std::replace_if(
        text.begin(), text.end(), [](QChar c) { return !c.isLetter(); }, ' ');
    text = ' ' + text + ' ';
    const QStringList list = words.split(' ');
    return std::any_of(list.begin(), list.end(),
                       [&](const QString& word) { return text.contains(' ' + word + ' '); });
}

// The signs that come in pairs and have another one in the text.
QString pairedSigns(const QString& text)
{
    const QString quotes = "„“”‚‘’«»‹›";
    const auto count = std::count_if(text.begin(), text.end(), [&](QChar c) { return quotes.contains(c); });
    return (count > 1 ? quotes : QString()) + (text.contains('?') ? "¿" : "") +
           (text.contains('!') ? "¡" : "");
}

// Two in a row are letters of another language, such as Chinese ones in "±±¾©".
bool isRareInRow(QChar sign)
{
    return sign > u'¡' && sign < u'¿' && sign != u'«' && sign != u'»';
}

// Signs stand in the place of letters of other languages, so they count only where people put them.
bool isUsual(const QString& text, int place, const QString& paired)
{
    const QChar sign = text[place], before = place > 0 ? text[place - 1] : QChar(' '),
                behind = place + 1 < text.size() ? text[place + 1] : QChar(' ');
    if (!before.isLetter() && !behind.isLetter())
        return sign.isPrint() && sign != QChar::ReplacementCharacter &&
               !(isRareInRow(sign) && isRareInRow(before));
    if (before.isLetter() && behind.isLetter())  // "col·legi", "Paris–Roubaix"
        return sign == u'·' || (QString("–—").contains(sign) && behind.isUpper());
    return QString("…–—°").contains(sign) ||
           (paired.contains(sign) && !(before.isLetter() && QString("„‚").contains(sign)));
}

}  // namespace

bool readsWestern(const QByteArray& text, QLocale::Language system)
{
    const QString original = withoutUsualSigns(fromCodePage(text, windows1252CodePage));
    const QString decoded = original.toLower(), paired = pairedSigns(original);
    const auto at = [&](int i) { return i >= 0 && i < decoded.size() ? decoded[i] : QChar(' '); };
    const bool isWesternSystem =
        std::find(std::begin(westernSystems), std::end(westernSystems), system) != std::end(westernSystems);
    QString accented;
    int letters = 0;
    bool isName = false, needsWord = false;
    for (int i = 0; i < decoded.size(); ++i) {
        const QChar c = decoded[i];
        letters += c.isLetter();
        if (!at(i - 1).isLetter())
            isName = original[i].isUpper();
        if (c.unicode() < 0x80)
            continue;
        if (!c.isLetter()) {
            if (!isUsual(original, i, paired))
                return false;
            continue;
        }
        const bool isCapitalInside = i > 0 && original[i].isUpper() && original[i - 1].isLower();
        const Fit fit = fitOf(c, at(i - 1), at(i + 1));
        // The words around tell nothing about a name, such as in "Urlaub in Győr". An old Macintosh's "ú" is
        // "œ".
        if (isCapitalInside || (fit == Fit::Bad && (isName || c == u'œ')))
            return false;
        needsWord |= fit == Fit::Bad || (fit == Fit::Good && !isWesternSystem);
        accented += c;
    }
    const int mostAccented = letters > 1 ? (letters + 1) / 2 : 0;  // one letter alone may be of any language
    return accented.size() <= mostAccented &&
           std::any_of(std::begin(languages), std::end(languages), [&](const auto& language) {
               const QString known = language.letters;
               return std::all_of(accented.begin(), accented.end(),
                                  [&](QChar c) { return known.contains(c); }) &&
                      (!needsWord || hasWord(decoded, language.words));
           });
}
