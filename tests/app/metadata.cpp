// IPTC and XMP: what other programs read of ours, what survives a change, and what damage does.
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>
#include <QTemporaryDir>
#include <QtEndian>

#include "app/meta/codepages.h"
#include "app/meta/describedpicture.h"
#include "app/meta/description.h"
#include "app/meta/iptc/iptchelper.h"
#include "app/meta/options.h"
#include "app/meta/westernletters.h"
#include "app/meta/xmp/xmpmeta.h"
#include "tests/app/support/application.h"
#include "tests/support/jpegfile.h"

namespace {

struct ToolkitEnvironment : testing::Environment {
    void SetUp() override { ASSERT_TRUE(XmpMeta::initStatic()); }
    void TearDown() override { XmpMeta::exitStatic(); }
};
testing::Environment* const toolkit = testing::AddGlobalTestEnvironment(new ToolkitEnvironment);

// Releases what the record or the list owns.
struct Record : IPTC_DATA {
    Record() : IPTC_DATA() { Utf8 = true; }
    explicit Record(const _tvk_metadatentry* list, int convert = 1) : IPTC_DATA()
    {
        IptcHelper::get(list, this, convert);
    }
    ~Record() { IPTCFree(this); }
    Record(const Record&) = delete;

    QString operator[](int dataset) const { return IptcHelper::getValue(*this, dataset); }
    void set(int dataset, const QString& text) { IptcHelper::setValue(*this, dataset, text, false); }
};

struct List {
    List() = default;
    List(int type, const QByteArray& data) { add(type, data); }
    ~List() { tvkFreeMetadata(&head); }
    List(const List&) = delete;

    void add(int type, const QByteArray& data)
    {
        _tvk_metadatentry** end = &head;
        while (*end)
            end = &(*end)->Next;
        tvkMetadataSet(tvkMetadataGet(end, type, true), data.constData(), data.size());
    }
    QByteArray data(int type) const
    {
        const _tvk_metadatentry* const entry = tvkMetadataGetConst(head, type);
        return entry ? QByteArray(reinterpret_cast<const char*>(entry->Data), entry->Size) : QByteArray();
    }

    _tvk_metadatentry* head = nullptr;
};

QByteArray bigEndian16(int value)
{
    QByteArray bytes(2, 0);
    qToBigEndian<quint16>(quint16(value), bytes.data());
    return bytes;
}

QByteArray dataset(int record, int number, const QByteArray& value)
{
    return "\x1c" + QByteArray(1, char(record)) + QByteArray(1, char(number)) + bigEndian16(value.size()) +
           value;
}

QByteArray resource(int number, const QByteArray& data, const QByteArray& name = QByteArray(2, 0))
{
    return "8BIM" + bigEndian16(number) + name + bigEndian16(0) + bigEndian16(data.size()) + data +
           QByteArray(data.size() % 2, 0);
}

const QByteArray photoshop("Photoshop 3.0", 14);

// What exiftool finds in a JPEG file with these blocks, by "group:tag".
QJsonObject readByExiftool(const List& list)
{
    JpegFile jpeg;
    if (tvkMetadataGetConst(list.head, tvkMetaIptc))
        jpeg.markers.push_back({0xed, list.data(tvkMetaIptc).toStdString()});
    if (tvkMetadataGetConst(list.head, tvkMetaXmp))
        jpeg.markers.push_back(
            {0xe1, std::string("http://ns.adobe.com/xap/1.0/", 29) + list.data(tvkMetaXmp).toStdString()});
    QProcess exiftool;
    exiftool.start("exiftool", {"-j", "-G1", "-a", "-sep", ";", "-"});
    exiftool.write(QByteArray::fromStdString(makeJpeg(jpeg)));
    exiftool.closeWriteChannel();
    EXPECT_TRUE(exiftool.waitForFinished()) << "this test needs exiftool";
    return QJsonDocument::fromJson(exiftool.readAllStandardOutput()).array().at(0).toObject();
}

const struct {
    int dataset;
    const char *iptcTag, *xmpTag;
    const char *value, *shown;  // exiftool shows dates in its own form
} fields[] = {
    {5, "ObjectName", "XMP-dc:Title", "Name", nullptr},
    {7, "EditStatus", nullptr, "Status", nullptr},
    {10, "Urgency", "XMP-photoshop:Urgency", "3", nullptr},
    {12, "SubjectReference", "XMP-iptcCore:SubjectCode", "IPTC:01000000", nullptr},
    {15, "Category", "XMP-photoshop:Category", "ACE", nullptr},
    {20, "SupplementalCategories", "XMP-photoshop:SupplementalCategories", "Art;Film", nullptr},
    {22, "FixtureIdentifier", nullptr, "Job", nullptr},
    {25, "Keywords", "XMP-dc:Subject", "Z\u00fcrich;See;\u6e56", nullptr},
    {26, "ContentLocationCode", nullptr, "CHE", nullptr},
    {27, "ContentLocationName", nullptr, "Zug;Bern", nullptr},
    {30, "ReleaseDate", nullptr, "20240229", "2024:02:29"},
    {40, "SpecialInstructions", "XMP-photoshop:Instructions", "None", nullptr},
    {55, "DateCreated", "XMP-photoshop:DateCreated", "20240131", "2024:01:31"},
    {65, "OriginatingProgram", nullptr, "Program", nullptr},
    {70, "ProgramVersion", nullptr, "1.98", nullptr},
    {75, "ObjectCycle", nullptr, "a", "Morning"},
    {80, "By-line", "XMP-dc:Creator", "Ann", nullptr},
    {85, "By-lineTitle", "XMP-photoshop:AuthorsPosition", "Staff", nullptr},
    {90, "City", "XMP-photoshop:City", "K\u00f6ln", nullptr},
    {92, "Sub-location", "XMP-iptcCore:Location", "Harbour", nullptr},
    {95, "Province-State", "XMP-photoshop:State", "NRW", nullptr},
    {100, "Country-PrimaryLocationCode", "XMP-iptcCore:CountryCode", "DEU", nullptr},
    {101, "Country-PrimaryLocationName", "XMP-photoshop:Country", "Germany", nullptr},
    {103, "OriginalTransmissionReference", "XMP-photoshop:TransmissionReference", "T1", nullptr},
    {105, "Headline", "XMP-photoshop:Headline", "Head & <tail>", nullptr},
    {110, "Credit", "XMP-photoshop:Credit", "Agency", nullptr},
    {115, "Source", "XMP-photoshop:Source", "Source", nullptr},
    {116, "CopyrightNotice", "XMP-dc:Rights", "\u00a9 2024", nullptr},
    {118, "Contact", nullptr, "Ann;Bob", nullptr},
    {120, "Caption-Abstract", "XMP-dc:Description", "One \u20ac", nullptr},
    {122, "Writer-Editor", "XMP-photoshop:CaptionWriter", "Writer", nullptr},
};

TEST(Iptc, OtherProgramsReadEveryField)
{
    Record record;
    for (const auto& field : fields)
        record.set(field.dataset, field.value);
    List list;
    IptcHelper::update(&list.head, record, IptcHelper::IptcAndXmp, true);

    const QJsonObject found = readByExiftool(list);
    EXPECT_FALSE(found.contains("ExifTool:Warning")) << qPrintable(found["ExifTool:Warning"].toString());
    for (const auto& field : fields) {
        const QString shown = field.shown ? field.shown : field.value;
        EXPECT_EQ(found[QString("IPTC:") + field.iptcTag].toVariant().toString(), shown) << field.iptcTag;
        EXPECT_EQ(XmpMeta::isSupported(field.dataset), field.xmpTag || field.dataset == 30) << field.dataset;
        if (field.xmpTag) {
            EXPECT_EQ(found[field.xmpTag].toVariant().toString(), shown) << field.xmpTag;
        }
    }

    Record iptc(list.head), xmp;
    EXPECT_TRUE(XmpMeta::toIPTC(list.head, &xmp, false));
    for (const auto& field : fields) {
        EXPECT_EQ(iptc[field.dataset], field.value) << field.dataset;
        EXPECT_EQ(xmp[field.dataset], XmpMeta::isSupported(field.dataset) ? field.value : "")
            << field.dataset;
    }
}

TEST(Iptc, DatesAndTimesBecomeXmpDates)
{
    const struct {
        const char *date, *time, *xmp, *timeBack;
    } cases[] = {{"20150122", "", "2015-01-22", ""},
                 {"2015-01-22", "late", "2015-01-22", ""},
                 {"2015:01:22", "153000", "2015-01-22T15:30:00", "153000"},
                 {"20150122", "15:30:00+01:00", "2015-01-22T15:30:00+01:00", "153000+0100"},
                 {"20150100", "153000", "2015-01", ""}};
    for (const auto& row : cases) {
        List list;
        Record record;
        record.set(55, row.date);
        record.set(60, row.time);
        EXPECT_TRUE(XmpMeta::fromIPTC(list.head, record, true));
        EXPECT_EQ(XmpMeta(list.head).getTag("photoshop.DateCreated"), row.xmp);
        EXPECT_TRUE(XmpMeta::toIPTC(list.head, &record, false));
        EXPECT_EQ(record[60], row.timeBack);
    }
}

TEST(Iptc, TextsInAnUnknownCodePageStayBesideNewOnes)
{
    const QByteArray russian = "\xcc\xee\xf1\xea\xe2\xe0";
    const struct {
        const char *text, *xmp;  // the new one, and what the XMP says of the old one
        QByteArray old;          // as the file holds it afterwards
    } cases[] = {
        {"Ann", "", russian},
        {"J\u00f6rg", "", QByteArray("\u00cc\u00ee\u00f1\u00ea\u00e2\u00e0")},
        {"J\u00f6rg", "\u041c\u043e\u0441\u043a\u0432\u0430", "\u041c\u043e\u0441\u043a\u0432\u0430"}};
    for (const auto& row : cases) {
        List list(tvkMetaIptc,
                  photoshop + resource(0x0404, dataset(2, 25, russian) + dataset(2, 120, russian)));
        Record xmp;
        xmp.set(120, row.xmp);
        EXPECT_TRUE(XmpMeta::fromIPTC(list.head, xmp, true));
        Record record(list.head);
        record.set(80, row.text);
        IptcHelper::setValue(record, 25, "new", true);
        EXPECT_TRUE(IptcHelper::update(&list.head, record, IptcHelper::IptcAndXmp, true));
        const QByteArray block = list.data(tvkMetaIptc);
        EXPECT_TRUE(
            block.contains(dataset(2, 25, row.old) + dataset(2, 25, "new") + dataset(2, 120, row.old)));
        EXPECT_TRUE(block.contains(dataset(2, 80, row.text)));
        EXPECT_EQ(XmpMeta(list.head).getTag("dc.creator"), row.text);
        EXPECT_EQ(XmpMeta(list.head).getTag("dc.description"), row.xmp);
    }
}

// A block as picture editors leave it, with much that the program does not know.
QByteArray foreignBlock(const QByteArray& caption, const QByteArray& charset = {})
{
    const QByteArray texts = charset + dataset(1, 5, "Wire") + dataset(2, 0, QByteArray("\0\4", 2)) +
                             dataset(2, 80, "Ann") + dataset(2, 120, caption) + dataset(2, 80, "Bj\xf6rn") +
                             dataset(2, 202, QByteArray("\0\1\0", 3)) + dataset(7, 10, "7") +
                             QByteArray(2, 0);
    return photoshop + resource(0x03ed, "resolution") + resource(0x0404, texts, QByteArray("\4Name\0", 6)) +
           resource(0x2710, "odd");
}

TEST(Iptc, OnlyTheChangedTextMoves)
{
    List list(tvkMetaIptc, foreignBlock("Old"));
    Record record(list.head, -1);
    EXPECT_EQ(record[80].toLatin1(), "Ann;Bj\xf6rn");
    EXPECT_EQ(IPTCCreate(&list.head, &record), 0);
    EXPECT_EQ(list.data(tvkMetaIptc), foreignBlock("Old"));

    record.set(120, "A longer one");
    EXPECT_EQ(IPTCCreate(&list.head, &record), 0);
    EXPECT_EQ(list.data(tvkMetaIptc), foreignBlock("A longer one"));
}

TEST(Iptc, TextsChangeTheirCodingTogether)
{
    List list(tvkMetaIptc, foreignBlock("Old"));
    Record record(list.head);
    record.set(120, "\u20ac");
    EXPECT_EQ(IPTCCreate(&list.head, &record), 0);
    const QByteArray block = list.data(tvkMetaIptc);
    EXPECT_TRUE(block.contains(dataset(1, 90, "\x1b%G") + dataset(2, 0, QByteArray("\0\4", 2))));
    EXPECT_TRUE(block.contains(dataset(2, 120, "\xe2\x82\xac") + dataset(2, 80, "Bj\xc3\xb6rn")));

    metaOptions.iptcCodePage = 19;
    IptcHelper::convert(record, 0);
    EXPECT_EQ(IPTCCreate(&list.head, &record), 0);
    EXPECT_EQ(list.data(tvkMetaIptc), foreignBlock("\x80"));
    metaOptions = {};
}

TEST(Iptc, AnEmptyRecordLeavesNothingBehind)
{
    List list;
    Record record;
    EXPECT_EQ(IPTCCreate(&list.head, &record), 0);
    EXPECT_EQ(list.head, nullptr);
    record.set(25, "a;;b; a");
    EXPECT_EQ(record[25], "a;b");
    EXPECT_EQ(IPTCCreate(&list.head, &record), 0);
    EXPECT_TRUE(IPTCExist(list.head));
    IPTCFree(&record);
    EXPECT_EQ(IPTCCreate(&list.head, &record), 0);
    EXPECT_EQ(list.head, nullptr);
}

// Whatever a block says, reading it ends, writing it back unchanged changes nothing, and a new text takes
// none of the others away.
void expectNoHarm(const QByteArray& block, const std::string& where)
{
    for (const int convert : {-1, 1}) {
        List list(tvkMetaIptc, block);
        Record record(list.head, convert);
        if (convert < 0) {
            ASSERT_EQ(IPTCCreate(&list.head, &record), 0);
            ASSERT_EQ(list.data(tvkMetaIptc), block) << where;
        }
        record.set(105, "New");
        ASSERT_EQ(IPTCCreate(&list.head, &record), 0);
        Record again(list.head, convert);
        for (int dataset = 0; dataset < 256; ++dataset)
            ASSERT_EQ(again[dataset], record[dataset]) << where << ", dataset " << dataset;
    }
}

TEST(Iptc, DamageIsNeverMadeWorse)
{
    const QByteArray block = foreignBlock("Caption");
    for (int i = 0; i < block.size(); ++i) {
        expectNoHarm(block.left(i), "cut at " + std::to_string(i));
        for (const int value : {0x00, 0x1c, 0x7f, 0x80, 0xff}) {
            QByteArray changed = block;
            changed[i] = char(value);
            expectNoHarm(changed, std::to_string(value) + " at " + std::to_string(i));
        }
    }
}

QByteArray xmpPacket(const QByteArray& properties)
{
    return "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
           "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
           "<rdf:Description rdf:about='' xmlns:dc='http://purl.org/dc/elements/1.1/' "
           "xmlns:lr='http://ns.adobe.com/lightroom/1.0/' xmlns:own='http://example.org/own/'>" +
           properties + "</rdf:Description></rdf:RDF></x:xmpmeta>";
}

QByteArray bag(const QByteArray& name, const QByteArrayList& items)
{
    QByteArray list = "<" + name + "><rdf:Bag>";
    for (const QByteArray& item : items)
        list += "<rdf:li>" + item + "</rdf:li>";
    return list + "</rdf:Bag></" + name + ">";
}

// Whoever deletes a source must know that its captions are right in the output.
TEST(CodePages, OnlyWesternTextsReadWestern)
{
    const int centralEuropean = 17, cyrillic = 18, greek = 20, turkish = 21, baltic = 24, macintosh = 27;
    const struct {
        int page;
        QStringList texts;
    } cases[] = {
        {windows1252CodePage,
         {"Oma in Köln",
          "Straße 5 °C",
          "Musée d'Orsay",
          "Voilà l’été",
          "Fête de Noël",
          "Sacré-Cœur",
          "São João",
          "Estação da Luz",
          "Niños en Málaga",
          "¿Qué pasa?",
          "Città di Castello",
          "Perché no",
          "Århus",
          "Tromsø",
          "Blåbærtur på fjellet",
          "Sommer på Ærø",
          "Midsommar på Öland",
          "Reykjavík",
          "Zoë",
          "Köln – Düsseldorf",
          "La crème brûlée de Mamie",
          u8"Bonne fête\u00a0!",
          "O 3º dia",
          "Kvöld við höfnina"}},
        {centralEuropean,
         {"Győr", "Őszi erdő", "Plzeň", "Děčín", "Telč", "Vánoce s Aničkou", "Łódź", "Gdańsk", "Żaba",
          "Święta", "Žilina", "Trenčín", "Braşov", "Timişoara", "Mănăstirea Putna", "Poreč", "Jelačić",
          "Škofja Loka", "Unser Urlaub in Győr und am See"}},
        {cyrillic, {"Москва", "Бабушка и кот", "София", "Я 1999"}},
        {greek, {"Αθήνα", "Κρήτη 2003"}},
        {turkish, {"İstanbul", "Muğla", "Eskişehir", "Tekirdağ", "Kırşehir"}},
        {baltic, {"Jūrmala", "Šiauliai", "Rīga", "Kėdainiai"}},
        {macintosh, {"Härgerät", "España", "Garvão", "Málaga", "Århus", "Il mare è blu", "Det å gå"}},
    };
    for (const auto& row : cases)
        for (const QString& text : row.texts)
            EXPECT_EQ(readsWestern(toCodePage(text, row.page), QLocale::French),
                      row.page == windows1252CodePage)
                << text.toStdString();

    // Its letters are those of a Danish word.
    EXPECT_FALSE(readsWestern(toCodePage("Anglų kalba", baltic), QLocale::Lithuanian));
    EXPECT_TRUE(readsWestern("Sommer p\xe5 \xc6r\xf8", QLocale::Lithuanian));
    EXPECT_FALSE(readsWestern("\xb1\xb1\xbe\xa9 2008", QLocale::French));  // Beijing
}

// These take minutes to hours if all of a text is looked through for each of its signs, or for each title.
TEST(Hostile, WordsAreReadInOnePass)
{
    for (const char* const sign : {"\x93\x61 ", "\xbf\x61 "})
        EXPECT_TRUE(readsWestern(QByteArray(sign).repeated(300000) + '?', QLocale::German));

    std::vector<tvkNamedText> titles(50000, {"Title", "x"});
    titles.front().text.assign(1 << 20, 'a');
    XmpMeta xmp;
    EXPECT_EQ(copyTextsToXmp(titles, xmp).size(), titles.size() - 1);
}

TEST(Xmp, ForeignPropertiesAndOtherLanguagesSurvive)
{
    List list(
        tvkMetaXmp,
        xmpPacket("<dc:title><rdf:Alt><rdf:li xml:lang='x-default'>Sea</rdf:li><rdf:li xml:lang='fr'>Mer"
                  "</rdf:li></rdf:Alt></dc:title><dc:description><rdf:Alt><rdf:li xml:lang='de'>Nur "
                  "Deutsch</rdf:li>"
                  "</rdf:Alt></dc:description><own:deep rdf:parseType='Resource'><own:a>1 &lt; 2</own:a>"
                  "</own:deep>" +
                  bag("dc:subject", {"Paris", "a;b"}) +
                  bag("lr:hierarchicalSubject", {"Places|Paris", "Other|c"})));
    {
        XmpMeta xmp(list.head);
        xmp.setRating(4);
        xmp.setColourLabel("Red");
        xmp.setTag("dc.title", "Lake\x01 \xc3\xa4");
        xmp.setTag("dc.description", "Text");  // was there in German only
        EXPECT_TRUE(xmp.toData(list.head));
    }
    Record record;
    EXPECT_TRUE(XmpMeta::toIPTC(list.head, &record, false));
    IptcHelper::setValue(record, 25, "new", true);
    EXPECT_TRUE(XmpMeta::fromIPTC(list.head, record, true));

    const XmpMeta xmp(list.head);
    EXPECT_EQ(xmp.getRating(), 4);
    EXPECT_EQ(xmp.getTag("MicrosoftPhoto.Rating"), "75");
    EXPECT_EQ(xmp.getTag("dc.title"), "Lake  \xc3\xa4");
    EXPECT_EQ(xmp.getTag("dc.title[2]"), "Mer");
    EXPECT_EQ(xmp.getTag("own.deep/own:a"), "1 < 2");
    EXPECT_EQ(xmp.getTag("none.at/all"), "");
    QStringList flat, hierarchical;
    EXPECT_TRUE(XmpMeta::getKeywords(list.head, &flat, &hierarchical));
    EXPECT_EQ(flat, QStringList({"Paris", "a;b", "new"}));
    EXPECT_EQ(hierarchical, QStringList({"Places|Paris", "Other|c"}));
    EXPECT_EQ(xmp.getTag("dc.description"), "Text");
    EXPECT_TRUE(xmp.getTagsList().contains("Mer") && xmp.getTagsList().contains("Nur Deutsch"));

    const QJsonObject found = readByExiftool(list);
    EXPECT_FALSE(found.contains("ExifTool:Warning")) << qPrintable(found["ExifTool:Warning"].toString());
    EXPECT_EQ(found["XMP-microsoft:RatingPercent"].toInt(), 75);
    EXPECT_EQ(found["XMP-xmp:Label"].toString(), "Red");
    EXPECT_EQ(found["XMP-dc:Title-fr"].toString(), "Mer");
}

// An editor's settings may fill nearly all the room that a JPEG file has for a packet.
TEST(Xmp, APacketHardlyGrows)
{
    QByteArray settings;
    for (int i = 0; i < 1000; ++i)
        settings += " own:setting" + QByteArray::number(i) + "='1'";
    QByteArray packet = xmpPacket("");
    packet.replace("rdf:about=''", "rdf:about=''" + settings);
    List list(tvkMetaXmp, packet);
    XmpMeta xmp(list.head);
    xmp.setRating(3);
    EXPECT_TRUE(xmp.toData(list.head));
    EXPECT_LT(list.data(tvkMetaXmp).size(), packet.size() * 1.2);
}

// The toolkit reads this namespace and writes it without care.
TEST(Xmp, AReadablePacketStaysReadable)
{
    const QByteArray packet = xmpPacket("<odd:a xmlns:odd='http://a\"b/'>1</odd:a>");
    List list(tvkMetaXmp, packet);
    XmpMeta xmp(list.head);
    xmp.setRating(3);
    EXPECT_FALSE(xmp.toData(list.head));
    EXPECT_EQ(list.data(tvkMetaXmp), packet);
}

TEST(Xmp, WithoutTheToolkitThereIsNone)
{
    const QByteArray packet = xmpPacket(bag("dc:subject", {"a"}));
    List list(tvkMetaXmp, packet);
    XmpMeta::exitStatic();
    {
        XmpMeta xmp(list.head);
        xmp.setRating(3);
        EXPECT_EQ(xmp.getTag("dc.subject"), "");
        EXPECT_TRUE(xmp.getTagsList().isEmpty());
        EXPECT_FALSE(xmp.toData(list.head));
        Record record;
        record.set(25, "b");
        IptcHelper::update(&list.head, record, IptcHelper::XmpAndIptc, true);
    }
    EXPECT_TRUE(XmpMeta::initStatic());
    EXPECT_EQ(list.data(tvkMetaXmp), packet);
    EXPECT_EQ(Record(list.head)[25], "b");
}

TEST(Xmp, UnreadablePacketsStayAsTheyAre)
{
    const QByteArray good = xmpPacket(bag("dc:subject", {"a"}));
    QByteArray deep, manyNames, manyNamespaces;
    for (int i = 0; i < 100000; ++i)
        deep += "<own:a rdf:parseType='Resource'>";
    for (int i = 0; i < 100000; ++i)
        deep += "</own:a>";
    for (int i = 0; i < 50000; ++i) {
        manyNames += "<own:a" + QByteArray::number(i) + ">1</own:a" + QByteArray::number(i) + ">";
        manyNamespaces += "<p:a xmlns:p='u:" + QByteArray::number(i) + "/'>1</p:a>";
    }
    QByteArrayList packets = {"garbage", xmpPacket(deep), xmpPacket(manyNames), xmpPacket(manyNamespaces)};
    for (int i = 1; i < good.size(); i += 7)
        packets.append(good.left(i));
    for (const QByteArray& packet : packets) {
        List list(tvkMetaXmp, packet);
        Record record;
        EXPECT_FALSE(XmpMeta::toIPTC(list.head, &record, false));
        record.set(25, "b");
        EXPECT_FALSE(XmpMeta::fromIPTC(list.head, record, true));
        EXPECT_EQ(list.data(tvkMetaXmp), packet);
    }
}

// The record comes from one of the two blocks. The other one follows its changes and keeps what only it has.
TEST(IptcAndXmp, StayInStep)
{
    const struct {
        int mode;
        const char *caption, *keywords, *headline, *status;  // of IPTC afterwards
        const char *xmpCaption, *xmpKeywords, *xmpHeadline;
    } cases[] = {
        {IptcHelper::IptcOnly, "New", "both;iptc;added", "", "Status", "xmp", "both;iptc;added", "xmp"},
        {IptcHelper::IptcAndXmp, "New", "both;iptc;added", "", "Status", "New", "both;iptc;added", "xmp"},
        {IptcHelper::XmpOnly, "iptc", "gone;both;iptc", "", "Status", "New", "both;xmp;added", "xmp"},
        {IptcHelper::XmpAndIptc, "New", "both;xmp;added", "xmp", "Status", "New", "both;xmp;added", "xmp"},
    };
    for (const auto& test : cases) {
        List list;
        Record iptc, xmp;
        iptc.set(120, "iptc");
        iptc.set(25, "gone;both;iptc");
        iptc.set(7, "Status");
        IPTCCreate(&list.head, &iptc);
        xmp.set(120, "xmp");
        xmp.set(25, "gone;both;xmp");
        xmp.set(105, "xmp");
        EXPECT_TRUE(XmpMeta::fromIPTC(list.head, xmp, true));

        IPTC_DATA& edited = test.mode < IptcHelper::XmpOnly ? iptc : xmp;
        const QString keywords = IptcHelper::getValue(edited, 25).remove("gone;");
        IptcHelper::setValue(edited, 25, keywords + ";added", false);
        IptcHelper::setValue(edited, 120, "New", false);
        IptcHelper::update(&list.head, edited, test.mode, true);

        Record iptcNow(list.head), xmpNow;
        XmpMeta::toIPTC(list.head, &xmpNow, false);
        EXPECT_EQ(iptcNow[120], test.caption) << test.mode;
        EXPECT_EQ(iptcNow[25], test.keywords) << test.mode;
        EXPECT_EQ(iptcNow[105], test.headline) << test.mode;
        EXPECT_EQ(iptcNow[7], test.status) << test.mode;
        EXPECT_EQ(xmpNow[120], test.xmpCaption) << test.mode;
        EXPECT_EQ(xmpNow[25], test.xmpKeywords) << test.mode;
        EXPECT_EQ(xmpNow[105], test.xmpHeadline) << test.mode;
    }
}

// Many programs write keywords into XMP alone.
TEST(IptcAndXmp, AnAddedKeywordReplacesNoOthers)
{
    List list(tvkMetaXmp, xmpPacket(bag("dc:subject", {"a", "b"})));
    Record record(list.head);
    IptcHelper::setValue(record, 25, "new", true);
    IptcHelper::update(&list.head, record, IptcHelper::IptcOnly, true);
    EXPECT_EQ(Record(list.head)[25], "new");
    EXPECT_EQ(XmpMeta(list.head).getTag("dc.subject"), "a;b;new");
}

// A checksum in the file tells for which state of the IPTC texts the XMP holds good.
TEST(IptcAndXmp, AreDeclaredSynchronized)
{
    for (const bool isReadable : {true, false}) {
        List list(tvkMetaIptc,
                  photoshop + resource(0x0425, QByteArray(16, 0)) +
                      resource(0x0404, dataset(2, 0, QByteArray("\0\4", 2)) + dataset(2, 120, "Old")));
        list.add(tvkMetaXmp, isReadable ? xmpPacket("") : "garbage");
        Record record(list.head);
        record.set(120, "New");
        IptcHelper::update(&list.head, record, IptcHelper::IptcAndXmp, true);
        const QJsonObject found = readByExiftool(list);
        EXPECT_EQ(found["IPTC:Caption-Abstract"].toString(), "New");
        EXPECT_EQ(found["File:CurrentIPTCDigest"] == found["Photoshop:IPTCDigest"], isReadable);
    }
}

TEST(Description, KeepsTheLinesOfOtherFiles)
{
    QTemporaryDir folder;
    QFile file(folder.filePath("descript.ion"));
    const auto content = [&] {
        file.open(QIODevice::ReadOnly);
        const QByteArray bytes = file.readAll();
        file.close();
        return bytes;
    };
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(
        "\xef\xbb\xbf"
        "a.jpg  At the sea\r\n\"b c.jpg\" M\xc3\xbcnchen\x04\xc2\r\nold.jpg Caf\xe9\r\nlast.jpg no line end");
    file.close();

    Description comments{QString()};
    EXPECT_EQ(comments.get("a.jpg"), "");
    EXPECT_EQ(comments.get(folder.filePath("a.jpg")), "At the sea");
    EXPECT_EQ(comments.get("b c.jpg"), QString("M\u00fcnchen"));
    EXPECT_EQ(comments.get("old.jpg"), QString("Caf\u00e9"));
    EXPECT_EQ(comments.get("A.jpg"), "");

    EXPECT_TRUE(comments.set("a.jpg", "two\nlines", false));
    EXPECT_TRUE(comments.set(folder.filePath("new one.jpg"), "New", true));
    EXPECT_TRUE(comments.set("b c.jpg", "", false));
    EXPECT_FALSE(comments.set("a \"b\".jpg", "cannot be written", false));
    EXPECT_EQ(content(),
              "\xef\xbb\xbf"
              "a.jpg two lines\r\nold.jpg Caf\xe9\r\nlast.jpg no line end\n\"new one.jpg\" New\r\n");
    EXPECT_EQ(Description(folder.path()).get("new one.jpg"), "New");

    for (const char* name : {"a.jpg", "old.jpg", "last.jpg", "new one.jpg"})
        EXPECT_TRUE(comments.set(name, "", false));
    EXPECT_FALSE(file.exists());
}

}  // namespace
