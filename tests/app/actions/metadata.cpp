// The actions on metadata and colour profiles. What they leave in a file is read by exiftool.
#include <gtest/gtest.h>

#include <QComboBox>
#include <QLineEdit>
#include <QMenu>
#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QTest>
#include <QToolButton>

#include "app/convert/convertthread.h"
#include "app/meta/iptc/imageresources.h"
#include "app/meta/iptc/iptchelper.h"
#include "app/meta/xmp/xmpmeta.h"
#include "app/panels/widgets/metadata/iptceditors.h"
#include "libtvk/api/formats.h"
#include "tests/app/actions/cases.h"
#include "tests/app/support/contents.h"
#include "tests/support/bytes.h"
#include "tests/support/exifcamera.h"
#include "tests/support/profiles.h"

namespace {

const ActionCases cases({{"Clean metadata", "flags=63", Metadata},
                         {"ICC convert", "", Metadata},
                         {"IPTC-IIM/XMP", "id_120=text", Metadata}},
                        {{"Clean metadata", "flags=98", "flags=34"},
                         {"IPTC-IIM/XMP",
                          "id_100=NO id_25=a;;b id_15=long id_120=x keepKeywords=true replace=false mode=2",
                          "id_15=lon id_25=a;b id_120=x id_100=NO keepKeywords=true replace=false mode=2"}},
                        {{"Clean metadata", "flags=1", "-clean 16"},
                         {"Clean metadata", "flags=62", "-clean 79"},
                         {"ICC convert", "ignore_embedded=true rendering=1 output_profile=$a.icc",
                          "-icc_ie -icc_intent 1 -icc_in '' -icc_out '$a.icc'"}});

std::string packet(const std::string& properties)
{
    return "<rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description rdf:about='' "
           "xmlns:e='http://ns.adobe.com/exif/1.0/' xmlns:aux='http://ns.adobe.com/exif/1.0/aux/' "
           "xmlns:exifEX='http://cipa.jp/exif/1.0/' xmlns:tiff='http://ns.adobe.com/tiff/1.0/' "
           "xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmlns:xmpGImg='http://ns.adobe.com/xap/1.0/g/img/' "
           "xmlns:ext='http://iptc.org/std/Iptc4xmpExt/2008-02-29/' "
           "xmlns:drone='http://example.org/drone/' xmlns:note='http://ns.adobe.com/xmp/note/'>" +
           properties + "</rdf:Description></rdf:RDF>";
}

// The only part of a second packet.
std::string extension(const std::string& packet)
{
    return std::string("http://ns.adobe.com/xmp/extension/\0", 35) + std::string(32, '0') +
           be32(uint32_t(packet.size())) + be32(0) + packet;
}

// Each text says which kind of metadata it belongs to.
std::string cameraFile()
{
    const std::string xmp = packet(
        "<xmp:Label>in-xmp</xmp:Label><e:GPSLatitude>in-exif</e:GPSLatitude><tiff:Make>in-exif</tiff:Make>"
        "<aux:SerialNumber>in-exif</aux:SerialNumber><exifEX:LensModel>in-exif</exifEX:LensModel>"
        "<drone:Latitude>in-exif</drone:Latitude><drone:CameraSerialNumber>in-exif</drone:CameraSerialNumber>"
        "<drone:GpsLongitude>in-exif</drone:GpsLongitude><ext:LocationCreated><rdf:Bag>"
        "<rdf:li e:GPSLongitude='in-exif' ext:City='in-xmp'/></rdf:Bag></ext:LocationCreated>"
        "<xmp:Thumbnails><rdf:Alt><rdf:li xmpGImg:format='in-thumbnail'/></rdf:Alt></xmp:Thumbnails>"
        "<note:HasExtendedXMP>" +
        std::string(32, '0') + "</note:HasExtendedXMP>");
    QByteArray block = emptyResourceBlock();
    setResource(&block, iptcResource, QByteArray("\x1C\2\x78\0\7in-iptc", 12));
    setResource(&block, xmpResource,
                QByteArray::fromStdString(packet("<xmp:Nickname>in-xmp</xmp:Nickname>")));
    setResource(&block, secondExifResource, QByteArray(100, ' ') + "in-exif");
    const int cut = block.size() - 50;             // inside the last resource
    JpegFile preview = {16, 16}, file = {32, 32};  // the first one is known to the maker note only
    preview.markers = {{0xFE, "in-thumbnail"}};
    file.markers = {{0xFE, "in-comment"},
                    {0xE1, Camera(false).block() + makeJpeg(preview)},
                    {0xE1, std::string("http://ns.adobe.com/xap/1.0/\0", 29) + xmp},
                    {0xE1, extension(packet("<aux:LensID>in-exif</aux:LensID>"))},
                    {0xE2, std::string("ICC_PROFILE\0\1\1", 14) + linearProfile()},
                    {0xE6, "serial in-exif"},
                    {0xED, block.left(cut & ~1).toStdString()},
                    {0xED, (emptyResourceBlock() + block.mid(cut & ~1)).toStdString()}};
    return makeJpeg(file);
}

class MetadataRun : public testing::Test {
protected:
    // Answers the output's path.
    QString convert(const char* format, const char* action, const QString& params)
    {
        const QString source = m_folder.filePath("source.jpg");
        if (!QFile::exists(source))
            writeFile(source, cameraFile());
        m_job.inputs = QStringList(source);
        m_job.keepColorProfile = true;
        m_job.format = tvkFormatGetIndex(format);
        m_job.nameTemplate = QString::number(++m_outputs);
        m_job.actions = {{&actionNamed(action), actionNamed(action).withDefaults(parseParams(params))}};
        ConvertThread thread(m_job);
        m_log.clear();
        QObject::connect(&thread, &ConvertThread::info,
                         [&](int, const QString&, const QString& text) { m_log += text; });
        thread.start();
        thread.wait();
        EXPECT_EQ(thread.counts().saves, 1) << format;
        return m_folder.filePath(m_job.nameTemplate + '.' + tvkFormatGetDefaultSuffix(m_job.format));
    }

    // All that it finds, for each file.
    static QStringList exiftool(const QStringList& files)
    {
        QProcess program;
        program.start("exiftool", QStringList{"-a", "-u", "-G1", "-s"} + files);
        EXPECT_TRUE(program.waitForFinished(-1));
        return QString(program.readAllStandardOutput()).simplified().split("======== ", Qt::SkipEmptyParts);
    }

    QTemporaryDir m_folder;
    ConvertJob m_job;
    QString m_log;
    int m_outputs = 0;
};

TEST_F(MetadataRun, CleaningLeavesNoTraceInAnyFormat)
{
    const struct {
        int flags;
        const char *traces, *kept;  // patterns; a JPEG file has all of them
    } kinds[] = {{1, "in-comment", "in-xmp"},
                 {2, "in-exif|in-thumbnail|Canon|GPS|\\[ExifIFD|ThumbnailImage", "City : in-xmp"},
                 {4, "in-xmp|\\[XMP", "Canon"},
                 {8, "in-thumbnail|ThumbnailImage", "Canon"},
                 {16, "in-iptc|\\[IPTC", "Canon"},
                 {32, "\\[ICC|acsp", "Canon"}};
    for (const char* const format :
         {"jpeg", "png", "tiff", "psd", "webp", "avif", "heic", "jpegxl", "gif", "pdf"}) {
        QStringList files = {convert(format, "Clean metadata", "flags=0")};
        for (const auto& kind : kinds)
            files += convert(format, "Clean metadata", QString("flags=%1").arg(kind.flags));
        const QStringList found = exiftool(files);
        ASSERT_EQ(found.size(), files.size());
        for (int i = 1; i < files.size(); ++i) {
            const auto& kind = kinds[i - 1];
            SCOPED_TRACE(testing::Message() << format << ", flags " << kind.flags);
            QFile file(files[i]);
            ASSERT_TRUE(file.open(QIODevice::ReadOnly));
            const QByteArray bytes = file.readAll();
            // Three letters may turn up among pixels by chance.
            const QRegularExpression traces(kind.traces), longTraces(QString(kind.traces).remove("|GPS"));
            EXPECT_EQ(traces.match(found[i]).captured().toStdString(), "") << found[i].toStdString();
            EXPECT_EQ(longTraces.match(QLatin1String(bytes.data(), bytes.size())).captured().toStdString(),
                      "");
            EXPECT_EQ(found[i].contains(kind.kept), found[0].contains(kind.kept));
            if (!strcmp(format, "jpeg")) {
                EXPECT_TRUE(found[0].contains(traces) && found[0].contains(kind.kept));
            }
        }
    }
}

TEST(CleanMetadata, SearchesEveryPacketAndDropsWhatItCannotRead)
{
    for (const bool isDamaged : {false, true}) {
        const std::string copy = packet("<e:GPSLatitude>north</e:GPSLatitude>");
        const std::string own = packet("<e:GPSLatitude>north</e:GPSLatitude>" + std::string(isDamaged, '<'));
        Picture picture(tvkTypeGrey, {{0}});
        setBlock(picture, tvkMetaXmp, copy);
        setBlock(picture, tvkMetaExtendedXmp, extension(copy));
        tvkMetadataSet(tvkMetadataGet(&picture.Metadata->Next, tvkMetaXmp, true), own.data(),
                       int(own.size()));
        EXPECT_EQ(runAction("Clean metadata", "flags=2", &picture), !isDamaged);
        for (const _tvk_metadatentry* entry = picture.Metadata; entry; entry = entry->Next)
            EXPECT_EQ(std::string(entry->Data, entry->Data + entry->Size).find("north"), std::string::npos);
    }
}

TEST(CleanMetadata, KeepsTheLookWithoutTheProfile)
{
    Picture picture(tvkTypeRgb, {{128, 128, 128}});
    setBlock(picture, tvkMetaIcc, linearProfile());
    EXPECT_TRUE(runAction("Clean metadata", "flags=32", &picture));
    EXPECT_NEAR(colourAt(picture, 0, 0)[0], 188, 1);
}

TEST_F(MetadataRun, IccConvertSetsNumbersThatStay)
{
    const QString profile = m_folder.filePath("linear.icc");
    writeFile(profile, linearProfile());
    m_job.keepMetadata = false;  // the log would tell that bitmaps hold none
    const auto level = [&](const QString& params) {
        return qGreen(QImage(convert("bmp", "ICC convert", params)).pixel(8, 8));
    };
    EXPECT_NEAR(level(""), 188, 1);
    EXPECT_EQ(m_log.toStdString(), "");
    EXPECT_NEAR(level("ignore_embedded=true output_profile=" + profile), 55, 1);
    EXPECT_TRUE(m_log.contains("is not saved"));
    EXPECT_NEAR(level("output_profile=/missing.icc"), 188, 1);
    EXPECT_TRUE(m_log.contains("/missing.icc"));
}

TEST_F(MetadataRun, IptcFieldsArriveOrTheLogSaysSo)
{
    const struct {
        const char* format;
        int mode;
        bool keepsMetadata, arrives;
    } rows[] = {{"jpeg", 0, true, true}, {"jpeg", 2, true, true}, {"tiff", 3, true, true},
                {"png", 0, true, true},  {"psd", 0, true, true},  {"webp", 1, true, true},
                {"webp", 0, true, true}, {"bmp", 1, true, false}, {"jpeg", 1, false, false}};
    QStringList files;
    for (const auto& row : rows) {
        m_job.keepMetadata = row.keepsMetadata;
        files += convert(row.format, "IPTC-IIM/XMP",
                         QString("id_90=Tromsø#{Filename}{Width} mode=%1").arg(row.mode));
        EXPECT_EQ(m_log.isEmpty(), row.arrives) << row.format << row.mode;
    }
    const QStringList found = exiftool(files);
    for (int i = 0; i < files.size(); ++i)
        EXPECT_EQ(found.value(i).contains("City : Tromsø#source32"), rows[i].arrives)
            << found.value(i).toStdString();
}

// The save adds what only IPTC-IIM holds to the XMP.
TEST_F(MetadataRun, ReplacedValuesStayAwayWhereOnlyXmpIsSaved)
{
    for (const char* const replace : {"false", "true"}) {
        const QString output =
            convert("png", "IPTC-IIM/XMP", QString("id_90=Rome mode=2 replace=") + replace);
        EXPECT_EQ(exiftool({output}).value(0).contains("in-iptc"), !strcmp(replace, "false"));
    }
}

TEST(IptcAction, BuildsOnTheOldValues)
{
    const struct {
        const char *params, *caption, *keywords, *city;
    } rows[] = {{"id_120=<{IPTC:Caption}>", "<{Filename}>", "old", "Oslo"},
                {"id_25=a;b", "{Filename}", "old;a;b", "Oslo"},
                {"id_25=a;b keepKeywords=false", "{Filename}", "a;b", "Oslo"},
                {"id_120={IPTC:City} id_90=Rome replace=true", "Oslo", "", "Rome"}};
    for (const int mode : {0, 1, 2, 3})
        for (const auto& row : rows) {
            SCOPED_TRACE(testing::Message() << row.params << ", mode " << mode);
            Picture picture(tvkTypeGrey, {{0}});
            IPTC_DATA record = {};
            for (const auto& [dataset, text] : {std::pair(120, "{Filename}"), {25, "old"}, {90, "Oslo"}})
                IptcHelper::setValue(record, dataset, text, false);
            IptcHelper::update(&picture.Metadata, record, mode, true);
            EXPECT_TRUE(runAction("IPTC-IIM/XMP", QString("%1 mode=%2").arg(row.params).arg(mode), &picture));
            if (mode == IptcHelper::IptcOnly || mode == IptcHelper::XmpAndIptc)
                IptcHelper::get(picture.Metadata, &record, 1);
            else
                XmpMeta::toIPTC(picture.Metadata, &record, false);
            EXPECT_EQ(IptcHelper::getValue(record, 120).toStdString(), row.caption);
            EXPECT_EQ(IptcHelper::getValue(record, 25).toStdString(), row.keywords);
            EXPECT_EQ(IptcHelper::getValue(record, 90).toStdString(), row.city);
            IPTCFree(&record);
        }
}

TEST(IptcAction, ReplacesAllValuesOfBothBlocks)
{
    for (const int mode : {IptcHelper::IptcAndXmp, IptcHelper::XmpAndIptc}) {
        Picture picture(tvkTypeGrey, {{0}});
        IPTC_DATA iptc = {}, xmp = {};
        for (const auto& [dataset, text] : {std::pair(90, "Oslo"), {25, "old"}, {7, "Status"}})
            IptcHelper::setValue(iptc, dataset, text, false);
        IptcHelper::setValue(xmp, 105, "Headline", false);
        IPTCCreate(&picture.Metadata, &iptc);
        XmpMeta::fromIPTC(picture.Metadata, xmp, true);
        EXPECT_TRUE(
            runAction("IPTC-IIM/XMP", QString("id_120=New replace=true mode=%1").arg(mode), &picture));
        IptcHelper::get(picture.Metadata, &iptc, 1);
        XmpMeta::toIPTC(picture.Metadata, &xmp, false);
        for (const IPTC_DATA* const record : {&iptc, &xmp})
            for (int dataset = 1; dataset < 256; ++dataset)
                EXPECT_EQ(IptcHelper::getValue(*record, dataset), dataset == 120 ? "New" : "") << dataset;
        IPTCFree(&iptc);
        IPTCFree(&xmp);
    }
}

void choose(const QWidget* editor, const QString& entry)
{
    QMenu* const menu = editor->findChild<QToolButton*>()->menu();
    emit menu->aboutToShow();
    for (QAction* const action : menu->findChildren<QAction*>())
        if (action->text() == entry)
            return action->trigger();
    ADD_FAILURE() << entry.toStdString();
}

TEST(IptcPanel, InsertsTokensAndHidesWhatXmpLacks)
{
    const ProcessBase& action = actionNamed("IPTC-IIM/XMP");
    const std::unique_ptr<QWidget> panel(action.createPanel());
    auto* const headline = static_cast<IptcComboBox*>(panel->findChild<IptcEditBase*>("wHeadline"));
    headline->setValue("ab");
    headline->lineEdit()->setCursorPosition(1);
    choose(headline, "Folder");
    choose(headline, "Program version");
    EXPECT_EQ(headline->lineEdit()->selectedText().toStdString(), "{Directory}");

    auto* const contact = panel->findChild<IptcEditBase*>("wContact");
    choose(contact, "Location");
    contact->findChild<QLineEdit*>()->setText("not yet added");
    action.setParams(panel.get(), parseParams("keepKeywords=true replace=false mode=3"));
    const QList<IptcEditBase*> editors = panel->findChildren<IptcEditBase*>();
    EXPECT_EQ(std::count_if(editors.begin(), editors.end(), std::mem_fn(&QWidget::isHidden)), 7);
    EXPECT_EQ(paramsText(action.getParams(panel.get())).toStdString(),
              "id_105=a{Directory}b id_118={IPTC:Sublocation};not yet added keepKeywords=true replace=false "
              "mode=3");
}

TEST(IptcEditors, OfferWhatWasEnteredBefore)
{
    IptcListBox first, second;
    first.init(nullptr, iptcKeywords);
    first.setMenuFlags(IptcEditBase::History);
    for (const char* const keyword : {"alps", "Bay"}) {
        QTest::keyClicks(first.focusProxy(), keyword);
        QTest::keyClick(first.focusProxy(), Qt::Key_Return);
    }
    EXPECT_EQ(first.value().toStdString(), "alps;Bay");
    choose(&first, "Sort alphabetically");
    second.init(nullptr, iptcKeywords);
    EXPECT_EQ(second.value().toStdString(), "");
    EXPECT_EQ(second.findChild<QComboBox*>()->itemText(0).toStdString(), "alps");
}

}  // namespace
