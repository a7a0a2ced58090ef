// What an entry writes into its file, and what it shows afterwards.
#include <fcntl.h>
#include <sys/stat.h>

#include <QCryptographicHash>
#include <QImage>
#include <QProcess>
#include <QScopedValueRollback>

#include "app/core/bridge/fileinfo.h"
#include "app/meta/codepages.h"
#include "app/meta/description.h"
#include "app/meta/iptc/iptchelper.h"
#include "app/meta/options.h"
#include "libtvk/edit/edit.h"
#include "tests/app/filelist/files.h"
#include "tests/app/support/fulldisk.h"
#include "tests/support/exifcamera.h"
#include "tests/support/picture.h"
#include "tests/support/samples.h"

namespace {

using namespace std::string_literals;

// The date given to files before an entry reads them. If it is still there after a change, the
// date was kept.
const time_t longAgo = 1000000000;
// The suffix makes a string of the full length. Without it the text would end at its zero byte,
// which belongs to the name.
const std::string xmpName = "http://ns.adobe.com/xap/1.0/\0"s;
// The length \x10 covers two records of 8 bytes each, five for the head and three for the text.
// Whoever changes a text must keep its length or adjust both numbers.
const std::string iptcBlock =
    "Photoshop 3.0\0"
    "8BIM\4\4\0\0\0\0\0\x10\x1c\2\x19\0\3sea\x1c\2\x5A\0\3Rio"s;

// The opening tag is left unfinished, so the properties have to bring its closing bracket, after
// any attributes.
std::string description(const std::string& properties)
{
    return "<rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description rdf:about='' "
           "xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmlns:dc='http://purl.org/dc/elements/1.1/' "
           "xmlns:xmpMM='http://ns.adobe.com/xap/1.0/mm/' " +
           properties + "</rdf:Description></rdf:RDF>";
}

// The attributes come before the bracket that closes the tag. They may also close it themselves
// and begin an element, if they leave off that element's last bracket.
std::string packet(const std::string& keyword, const std::string& attributes = "")
{
    return "<x:xmpmeta xmlns:x='adobe:ns:meta/'>" +
           description(attributes + "><dc:subject><rdf:Bag><rdf:li>" + keyword +
                       "</rdf:li></rdf:Bag></dc:subject>") +
           "</x:xmpmeta>";
}

// The options are a copy of the program's, so a test can change them without a trace in later
// tests. The constructor sets those that decide where something is written.
class Writing : public Files {
protected:
    Writing()
    {
        m_options.exportKeywords = true;
        m_options.exportFlags = 0;
        m_options.updateSidecar = m_options.writeHierarchical = false;
        m_options.useFilenameXmp = true;
    }

    // Makes an entry for an existing file and waits until it is read, then stops the loader so
    // that it does not interfere with the writing. The entry belongs to the model, and the name
    // must be among the visible ones.
    ItemData& itemOf(const QString& name)
    {
        // The date has to be set before the model looks at the file, because the entry remembers
        // it.
        const timespec times[] = {{longAgo, 0}, {longAgo, 0}};
        utimensat(AT_FDCWD, QFile::encodeName(path(name)), times, 0);
        m_model.setLoadThumbnail(false);
        add(m_model, name);
        load(m_model);
        m_model.stopThread(true);
        const auto items = m_model.visibleItems();
        return **std::find_if(items.begin(), items.end(),
                              [&](ItemData* item) { return item->filename() == name; });
    }

    // Writes a JPEG whatever the name says. With a name like a.nef the content stays the same and
    // only the extension makes it a raw file.
    ItemData& photo(const std::vector<JpegMarker>& markers, const QString& name = "a.jpg")
    {
        write(name, makeJpeg({24, 16, 128, 3, markers}));
        return itemOf(name);
    }

    // A missing file gives a text of its own, so that it cannot be mistaken for an empty one.
    std::string read(const QString& name) const
    {
        QFile file(path(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll().toStdString() : "(no file)";
    }

    // What another program reads: the values with "/" between them.
    std::string tags(const QString& name, const QString& tags) const
    {
        // Only values are printed, and a missing tag leaves no gap. Five tags of which one is
        // missing give four values, as in "3/Red/own/sea".
        QProcess tool;
        tool.start("exiftool", QStringList{"-n", "-s3", path(name)} + tags.split(' '));
        tool.waitForFinished(-1);
        return tool.readAllStandardOutput().trimmed().replace('\n', '/').toStdString();
    }

    // Also checks that the entry agrees with the disk about the date, whether it was kept or not.
    bool hasOldDate(const ItemData& item) const
    {
        EXPECT_EQ(item.fileDate(), QFileInfo(item.fullFilename()).lastModified());
        return item.fileDate().toSecsSinceEpoch() == longAgo;
    }

    static std::string shown(const ItemData& item)
    {
        return item.keywords(true, false).join(' ').toStdString();
    }

    ItemModel m_model{nullptr, &m_settings};
    ItemData::MetadataSettings m_options = MySingleton<MyThumbSettings>::instance().metadata;
};

TEST_F(Writing, RatesAPictureWithoutTakingFromItsSidecar)
{
    // Keyword and tool name differ between sidecar and picture, so anything copied from one to the
    // other would show.
    write("a.jpg.xmp", packet("beside", "xmp:CreatorTool='editor'"));
    ItemData& item = photo({{0xE1, xmpName + packet("own")}, {0xED, iptcBlock}});
    m_options.updateSidecar = true;
    EXPECT_TRUE(item.setRatingIntoMetadata(3, m_options));
    EXPECT_TRUE(item.setLabelIntoMetadata(1, m_options));

    const QString names = "-Rating -Label -Subject -CreatorTool -Keywords";
    EXPECT_EQ(tags("a.jpg", names), "3/Red/own/sea");
    EXPECT_EQ(tags("a.jpg.xmp", names), "3/Red/beside/editor");
    // The existing sidecar is used under its longer name, and no second one appears under the name
    // the option prefers.
    EXPECT_EQ(read("a.xmp"), "(no file)");
    // The rating in the metadata is separate from the entry's own, which stays at 0.
    EXPECT_EQ(item.rating(), 0);
    EXPECT_GT(QFileInfo(path("a.jpg")).lastModified().toSecsSinceEpoch(), longAgo);
}

TEST_F(Writing, NeverTouchesARawFile)
{
    ItemData& raw = photo({{0xE1, xmpName + packet("own", "xmp:Label='Blue'")}, {0xFE, "note"}}, "a.nef");
    // The link is named like a JPEG but leads to the raw file. Going by the name alone would let
    // the writing through.
    QFile::link(path("a.nef"), path("link.jpg"));
    const std::string before = read("a.nef");
    Description descriptions(path());
    Picture owner;
    for (ItemData* const item : {&raw, &itemOf("link.jpg")}) {
        EXPECT_FALSE(item->setRatingIntoMetadata(3, m_options));
        EXPECT_FALSE(item->setKeywords({"new"}));
        EXPECT_FALSE(item->setComment({}, "new", utf8CodePage, descriptions, true));
        EXPECT_FALSE(item->cleanMetadata(tvkRemoveEverything));
        // Saving IPTC reports success without writing. The comparison of the bytes at the end
        // proves that the file was left alone.
        EXPECT_TRUE(item->saveIPTC({}, owner.Metadata, ItemData::UpdateXmpAndIptc, true));
    }
    // With sidecars allowed the rating goes into a new one, which starts from the packet inside
    // the raw file and so has its label and keyword.
    m_options.updateSidecar = true;
    EXPECT_TRUE(raw.setRatingIntoMetadata(3, m_options));
    EXPECT_EQ(tags("a.xmp", "-Rating -Label -Subject"), "3/Blue/own");
    EXPECT_EQ(read("a.xmp").substr(0, 10), "<x:xmpmeta");
    EXPECT_TRUE(read("a.nef") == before);
}

TEST_F(Writing, LeavesPacketsThatItCannotRead)
{
    const std::string whole = packet("precious");
    ItemData& raw = photo({}, "a.nef");
    // The three texts are a packet cut off 40 characters before its end, plain text, and sound XML
    // that is not a packet. Each is refused as a sidecar and inside a picture, and each must be
    // left byte for byte as it was.
    for (const std::string& odd :
         {whole.substr(0, whole.size() - 40), "precious"s, "<notes>precious</notes>"s}) {
        SCOPED_TRACE(odd);
        write("a.xmp", odd);
        m_options.updateSidecar = true;
        EXPECT_FALSE(raw.setRatingIntoMetadata(3, m_options));
        EXPECT_EQ(read("a.xmp"), odd);

        write("a.nef", makeJpeg({8, 8, 0, 3, {{0xE1, xmpName + odd}}}));
        const std::string before = read("a.nef");
        write("b.jpg", before);
        m_options.updateSidecar = false;
        // An entry can also be made from the name alone, without a model to load it.
        EXPECT_FALSE(ItemData(factsOfName(path("b.jpg"))).setRatingIntoMetadata(3, m_options));
        EXPECT_TRUE(read("b.jpg") == before);
    }
    m_options.updateSidecar = true;
    // This sidecar says that it belongs to a file of another raw format, so the entry a.nef must
    // not write into it.
    write("a.xmp", packet("precious", "xmpMM:PreservedFileName=\"a.cr2\""));
    EXPECT_FALSE(raw.setRatingIntoMetadata(3, m_options));

    write("a.xmp", description("xmp:Label='precious'>"));  // the outer element is optional
    EXPECT_TRUE(raw.setRatingIntoMetadata(3, m_options));
    EXPECT_EQ(tags("a.xmp", "-Rating -Label"), "3/precious");
}

TEST_F(Writing, ChangesTheSidecarThatIsShown)
{
    // Begins with the bracket that ends the tag and lacks its own last one, because packet adds
    // that. The former name differs from the present one but has the same extension, and the
    // sidecar is accepted.
    const std::string formerName = "><xmpMM:PreservedFileName>DSC_1.NEF</xmpMM:PreservedFileName";
    write("a.nef.Xmp", packet("beside", formerName));
    // The file is A.NEF and its sidecar a.nef.Xmp, so the sidecar must be found regardless of
    // case. Changes go to the one whose keywords are shown, not into a new A.xmp.
    ItemData& raw = photo({}, "A.NEF");
    m_options.updateSidecar = true;
    EXPECT_EQ(shown(raw), "beside");
    EXPECT_TRUE(raw.setKeywords({"new"}, {}, m_options));
    EXPECT_EQ(shown(raw), "new");
    EXPECT_EQ(tags("a.nef.Xmp", "-Subject -PreservedFileName"), "new/DSC_1.NEF");
    EXPECT_EQ(read("A.xmp"), "(no file)");
}

// The order of the tags is the order of the values in the expected texts: flat keywords, those
// with their path, IPTC keywords, city.
const QString keywordTags = "-Subject -HierarchicalSubject -Keywords -City";

TEST_F(Writing, SetsAndMergesKeywords)
{
    ItemData& item = photo({{0xE1, Camera(false).block()}, {0xED, iptcBlock}});
    m_options.exportFlags = 1;
    // The flags ask for XMP only, but the IPTC keywords already in the file are kept in step. The
    // sea found there also becomes a flat XMP keyword.
    EXPECT_TRUE(item.updateKeywords({"B"}, {}, m_options));
    EXPECT_EQ(tags("a.jpg", keywordTags), "sea, B/B/sea, B/Rio");
    // B and sea are taken out before A|B comes in, so B is back as the last part of the path. IPTC
    // gets only that last part.
    EXPECT_TRUE(item.updateKeywords({"A|B"}, {"B", "sea"}, m_options));
    EXPECT_EQ(tags("a.jpg", keywordTags), "B/A|B/B/Rio");
    // Setting replaces all former keywords. Both entries end in Paris, which appears only once
    // among the flat ones, and the city is not affected.
    EXPECT_TRUE(item.setKeywords({"Places|Europe|Paris", "Paris"}));
    EXPECT_EQ(tags("a.jpg", keywordTags), "Paris/Places|Europe|Paris, Paris/Paris/Rio");

    EXPECT_EQ(shown(item), "Paris");
    EXPECT_TRUE(item.hasXMP());
    // The camera's block turns the 24 by 16 picture on its side. A width of 16 shows that the
    // orientation survived the writing.
    EXPECT_EQ(item.picture()->width, 16);  // still upright
    EXPECT_TRUE(hasOldDate(item));
}

TEST_F(Writing, PutsKeywordsWhereTheOptionsSay)
{
    // Flag 1 stands for XMP and flag 2 for IPTC. IPTC gets the last part B, or the full path A|B
    // if the hierarchical option is on. In the last row nothing may go into the file, yet the
    // entry still shows B and reports IPTC.
    const struct {
        bool exports;
        unsigned flags;
        bool hierarchical;
        const char *inFile, *shown;
    } cases[] = {{true, 0, false, "", ""},
                 {true, 1, false, "B/A|B", "B"},
                 {true, 2, true, "A|B", "A|B"},
                 {true, 3, false, "B/A|B/B", "B"},
                 {false, 3, false, "", "B"}};
    for (const auto& row : cases) {
        // The position of the row names the file, so each row starts with a fresh one.
        const QString name = QString("%1.png").arg(&row - cases);
        QImage(3, 2, QImage::Format_Mono).save(path(name));
        m_options.exportKeywords = row.exports;
        m_options.exportFlags = row.flags;
        m_options.writeHierarchical = row.hierarchical;
        ItemData& item = itemOf(name);
        EXPECT_TRUE(item.setKeywords({"B"}, {"A|B"}, m_options));
        EXPECT_EQ(tags(name, keywordTags), row.inFile);
        EXPECT_EQ(shown(item), row.shown);
        EXPECT_EQ(item.hasIPTC(), bool(row.flags & 2));
    }
}

// Files of another program: two pages, either byte order, with and without what is to be changed.
TEST_F(Writing, WritesIntoTiffFilesAndLeavesTheirPagesAlone)
{
    // Runs a shell command in the test's folder and returns its exit code. The path stands in
    // single quotes and must not contain one.
    const auto run = [this](const QString& command) {
        return QProcess::execute("sh", {"-c", "cd '" + path() + "' && " + command});
    };
    m_options.exportFlags = 3;
    for (const QString order : {"lsb", "msb"}) {
        const QString name = order + ".tif";
        const bool isDescribed = order == "lsb";
        // The second page is the first picture upside down, so pages that were lost or swapped
        // would show in the comparison.
        ASSERT_EQ(
            run("convert rose: -resize 7x5! '(' rose: -flip ')' -define tiff:endian=" + order + ' ' + name),
            0);
        if (isDescribed) {
            ASSERT_EQ(run("exiftool -q -overwrite_original -Keywords=sea -IPTC:City=Rio -Rating=4 -Artist=me "
                          "-Photoshop:URL=u " +
                          name),
                      0);
        }
        // Dumps the raw pixels of all pages. The same dump after all changes has to be identical.
        ASSERT_EQ(run("convert " + name + " rgb:before"), 0);

        ItemData& item = itemOf(name);
        EXPECT_TRUE(item.updateKeywords({"A|B"}, {}, m_options));
        // Warnings of the reading tool are asked for as well. A damaged structure would add its
        // text to the values and fail the comparison.
        EXPECT_EQ(tags(name, keywordTags + " -Rating -Artist -URL -Warning -a"),
                  isDescribed ? "sea, B/A|B/sea, B/Rio/4/me/u" : "B/A|B/B");
        EXPECT_EQ(shown(item), isDescribed ? "sea B" : "B");
        EXPECT_TRUE(hasOldDate(item));

        const std::string written = read(name);
        // Adding a keyword that is already there must leave the file identical to the last byte.
        EXPECT_TRUE(item.updateKeywords({"A|B"}, {}, m_options));
        EXPECT_TRUE(read(name) == written);
        Picture owner;
        // An empty record removes the IPTC texts, while the keywords in the XMP stay.
        EXPECT_TRUE(item.saveIPTC({}, owner.Metadata, ItemData::UpdateIptc, false));
        EXPECT_EQ(tags(name, "-Keywords -HierarchicalSubject"), "A|B");
        EXPECT_EQ(run("convert " + name + " rgb:after && cmp before after"), 0);
    }
}

TEST_F(Writing, KnowsRawFilesThatAreNamedLikeTiffFiles)
{
    SKIP_WITHOUT_SAMPLES();
    for (const QString name : {"canon-30d.cr2", "nikon-d1.nef", "nikon-d5000.dng", "kodak-dc120.kdc"}) {
        ASSERT_TRUE(QFile::copy(samplePath("raw/").c_str() + name, path(name + ".tif")));
        // A copy takes over the permissions of its source. Were it read-only, the refusal below
        // could come from that and not from the content.
        QFile::setPermissions(path(name + ".tif"), QFile::ReadOwner | QFile::WriteOwner);
        EXPECT_FALSE(ItemData(factsOfName(path(name + ".tif"))).setRatingIntoMetadata(3, m_options))
            << name.toStdString();
    }
}

TEST_F(Writing, StoresKeywordsInTheIptcCodePage)
{
    const int cyrillic = 18;
    // The code page and the UTF-8 option are global, so both are put back at the end of the test,
    // even if it fails.
    const QScopedValueRollback<int> page(metaOptions.iptcCodePage, cyrillic);
    const QScopedValueRollback<bool> utf8(MySingleton<MyThumbSettings>::instance().utf8Save, false);
    EXPECT_TRUE(photo({{0xED, iptcBlock}}).setKeywords({"дом"}));
    // The length before the text is 3, one byte for each of the three letters. In UTF-8 they would
    // take 6.
    EXPECT_NE(read("a.jpg").find("\x19\0\3\xE4\xEE\xEC"s), std::string::npos);
}

TEST_F(Writing, LosesNoCharacterToTheIptcCodePage)
{
    const QScopedValueRollback<bool> utf8(MySingleton<MyThumbSettings>::instance().utf8Save, false);
    const int latin1 = 1;
    // Neither page suits the texts as they are: Latin-1 has no Cyrillic letters, and a lone \xED
    // is not valid UTF-8. The new keyword and the old city must still both be readable afterwards.
    for (const int codePage : {latin1, int(utf8CodePage)}) {
        const QScopedValueRollback<int> page(metaOptions.iptcCodePage, codePage);
        const QString name = QString("%1.jpg").arg(codePage);
        // Replaces the last two letters of Rio by two others, one of them outside ASCII. The text
        // keeps its three bytes, and the lengths in the block stay right.
        ItemData& item = photo({{0xED, iptcBlock.substr(0, iptcBlock.size() - 2) + "\xED"
                                                                                   "o"}},
                               name);
        EXPECT_TRUE(item.setKeywords({"дом"}));
        EXPECT_EQ(tags(name, "-Keywords -City"), "дом/Río");

        IPTC_DATA record = {};
        // Says how the texts of the record are encoded. The city below is UTF-8 from the source.
        record.Utf8 = true;
        IPTCSetText(&record, 90, "Київ");
        Picture owner;
        EXPECT_TRUE(item.saveIPTC(record, owner.Metadata, ItemData::UpdateIptc, false));
        EXPECT_EQ(tags(name, "-City"), "Київ");
        IPTCFree(&record);
    }
}

// Readers that find the digest out of date take the IPTC texts for newer than the XMP.
TEST_F(Writing, KeepsTheIptcDigestAsTrueAsItWas)
{
    // The first 26 bytes are the heads: 14 for the name with its zero and 12 for the block up to
    // its length. The digest covers only the records behind them.
    const std::string current =
        QCryptographicHash::hash(QByteArray::fromStdString(iptcBlock.substr(26)), QCryptographicHash::Md5)
            .toStdString();
    for (const std::string& digest : {current, std::string(16, 'x')}) {
        const QString name = digest == current ? "a.jpg" : "b.jpg";
        // A digest of 16 bytes follows as a second block. If it fitted before, it must be renewed
        // along with the keywords. If it did not, it must not be made to fit, or readers would no
        // longer notice the difference.
        EXPECT_TRUE(
            photo({{0xED, iptcBlock + "8BIM\4\x25\0\0\0\0\0\x10"s + digest}}, name).setKeywords({"new"}));
        EXPECT_EQ(tags(name, "-IPTCDigest") == tags(name, "-CurrentIPTCDigest"), digest == current);
    }
}

TEST_F(Writing, SavesIptcIntoThePicturesOwnPacket)
{
    // The sidecar has another rating and keyword. If its packet were taken for the picture's own,
    // the result would show 1 and beside.
    write("a.xmp", packet("beside", "xmp:Rating='1'"));
    ItemData& item = photo({{0xE1, xmpName + packet("own", "xmp:Rating='4'")}});
    IPTC_DATA record = {};
    // The text serves both as the city to be written and as the choice of the case.
    for (const char* const city : {"with the sidecar in its list", "with an empty list"}) {
        TvkFileInfo info;
        if (strstr(city, "sidecar"))
            TVK::loadInfo(path("a.jpg"), &info, true);
        Picture owner;
        std::swap(owner.Metadata, info.Metadata);
        IPTCSetText(&record, 90, city);
        EXPECT_TRUE(item.saveIPTC(record, owner.Metadata, ItemData::UpdateIptcAndXmp, false));
        EXPECT_EQ(tags("a.jpg", "-XMP:City -Rating -Subject"), city + "/4/own"s);
    }
    IPTCFree(&record);
}

TEST_F(Writing, SavesIptcAsTheModeSays)
{
    // One result for each mode, with IPTC keywords, city and XMP keywords in this order. Where
    // IPTC is written, the record replaces it as a whole, and Rio is gone because the record has
    // no city. Mode 2 leaves IPTC alone and changes only the XMP.
    const char* const expected[] = {"new/own", "new/own, new", "sea/Rio/new", "new/new", "new/own"};
    IPTC_DATA record = {};
    IptcHelper::setValues(record, iptcKeywords, {"new"});
    for (int mode = 0; mode < 5; ++mode) {
        const QString name = QString("%1.jpg").arg(mode);
        ItemData& item = photo({{0xE1, xmpName + packet("own")}, {0xED, iptcBlock}}, name);
        Picture owner;
        tvkMetadataSet(tvkMetadataGet(&owner.Metadata, tvkMetaXmp, true), packet("own").data(),
                       int(packet("own").size()));
        // The odd modes also ask for the old date to be kept, so both ways are tried without a
        // second loop.
        EXPECT_TRUE(item.setIPTC(record, owner.Metadata, ItemData::IptcUpdateMode(mode), mode % 2, false));
        EXPECT_EQ(tags(name, "-IPTC:Keywords -IPTC:City -Subject"), expected[mode]);
        EXPECT_EQ(item.iptcKeywords().join(' ').toStdString(), mode == 2 ? "sea" : "new");
        EXPECT_EQ(hasOldDate(item), mode % 2 == 1);

        // An empty record takes the whole IPTC block out again, whichever mode wrote it.
        EXPECT_TRUE(item.saveIPTC({}, owner.Metadata, ItemData::UpdateIptc, false));
        EXPECT_FALSE(item.hasIPTC());
    }
    IPTCFree(&record);
}

TEST_F(Writing, CommentsOnFilesAndInTheirFolder)
{
    write("a.jpg", makeJpeg({}));
    QImage(3, 2, QImage::Format_Mono).save(path("b.png"));
    QImage(3, 2, QImage::Format_Mono).save(path("c.bmp"));
    Description descriptions(path());
    for (const QString name : {"a.jpg", "b.png", "c.bmp"}) {
        // The bitmap has no place for a comment, so the call returns false. The comment in the
        // folder is stored all the same.
        const bool takesOne = name != "c.bmp";
        ItemData& item = itemOf(name);
        EXPECT_EQ(item.setComment("outside", "inside", utf8CodePage, descriptions, true), takesOne);
        EXPECT_EQ(tags(name, "-Comment -Description -UserComment"), takesOne ? "inside/inside/inside" : "");
        EXPECT_EQ(item.embeddedComment(), takesOne ? "inside" : "");
        EXPECT_EQ(item.comment, "outside");
        // A new object reads the folder's comments from the disk, so the text must have been
        // written there and not just remembered.
        EXPECT_EQ(Description(path()).get(name), "outside");
        EXPECT_TRUE(hasOldDate(item));
    }
}

TEST_F(Writing, ShowsOnlyWhatGotIntoTheFile)
{
    ItemData& item = photo({{0xE1, Camera(false).block()}, {0xE1, xmpName + packet("own")}, {0xFE, "old"}});
    const std::string before = read("a.jpg");
    Description descriptions(path());
    Picture owner;
    IPTC_DATA record = {};
    IPTCSetText(&record, 90, "Rio");

    // From here on writing fails for lack of space. The object is optional so that this can end in
    // the middle of the test.
    std::optional<FullDisk> fullDisk(50);
    // Each call is made only if the ones before it failed, so all five have been tried when the
    // result is false. One success would end the chain.
    const bool anyDone = item.cleanMetadata(tvkRemoveGps) || item.setKeywords({"new"}) ||
                         item.setComment({}, "new", utf8CodePage, descriptions, false) ||
                         item.saveIPTC(record, owner.Metadata, ItemData::UpdateXmp, true) ||
                         item.rotateExifThumbnail(90);
    fullDisk.reset();
    IPTCFree(&record);

    // Nothing got into the file, so the entry must still show the old keyword and comment and the
    // GPS data.
    EXPECT_FALSE(anyDone);
    EXPECT_TRUE(read("a.jpg") == before);
    EXPECT_TRUE(item.hasGPS());
    EXPECT_EQ(shown(item), "own");
    EXPECT_EQ(item.embeddedComment(), "old");

    // With room on the disk the same entry can still be changed. Only the named parts go, and the
    // Exif data stay.
    EXPECT_TRUE(item.cleanMetadata(tvkRemoveGps | tvkRemoveXmp));
    EXPECT_FALSE(item.hasGPS() || item.hasXMP());
    EXPECT_TRUE(item.hasEXIF());
    EXPECT_TRUE(hasOldDate(item));
    // Turning the thumbnail gives the file a new date, unlike the cleaning before it.
    EXPECT_TRUE(item.rotateExifThumbnail(90));
    EXPECT_FALSE(hasOldDate(item));
}

TEST_F(Writing, RenamesButNeverOverAnotherFile)
{
    ItemData& item = photo({}, "IMG_1.JPG");
    write("taken", "mine");
    // The steps build on each other. A name that is not whole gets the present extension, so
    // holiday becomes holiday.JPG. The second step drops the extension, and the third therefore
    // has none to add. A name already taken and one that leads out of the folder are refused.
    const struct {
        const char* name;
        bool isWhole;
        const char* result;
    } steps[] = {{"holiday", false, "holiday.JPG"},
                 {"holiday", true, "holiday"},
                 {"sea", false, "sea"},
                 {"taken", true, nullptr},
                 {"../out", true, nullptr}};
    for (const auto& step : steps) {
        EXPECT_EQ(item.rename(step.name, step.isWhole), step.result != nullptr);
        // After a refused step the entry must keep the name of the last one that succeeded.
        EXPECT_EQ(item.filename(), step.result ? step.result : "sea");
        EXPECT_TRUE(QFileInfo::exists(item.fullFilename()));
    }
    EXPECT_EQ(read("taken"), "mine");
}

}  // namespace
