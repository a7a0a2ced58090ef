// Pictures come in as their files and the user's options ask.
#include "app/core/bridge/loadpicture.h"

#include "app/core/bridge/fileinfo.h"
#include "app/core/bridge/loadthumbnail.h"
#include "app/core/bridge/savepicture.h"
#include "app/meta/xmp/facetags.h"
#include "app/meta/xmp/xmpmeta.h"
#include "app/meta/xmp/xmpparts.h"
#include "libtvk/api/formats.h"
#include "libtvk/core/exif/exif.h"
#include "tests/app/support/files.h"
#include "tests/support/jpegfile.h"
#include "tests/support/picture.h"

namespace {

class Loading : public Files {
protected:
    // The packet that counts for the picture.
    std::string packetOf(const QString& name) const
    {
        Picture picture;
        EXPECT_EQ(TVK::load(path(name), picture, nullptr), tvkOk);
        const _tvk_metadatentry* const xmp = tvkMetadataGetConst(picture.Metadata, tvkMetaXmp);
        return xmp ? std::string(reinterpret_cast<const char*>(xmp->Data), size_t(xmp->Size)) : "";
    }
};

// photo.xmp comes before photo.jpg.xmp, but a name in the same case comes before one in another,
// so Photo.jpg takes Photo.jpg.xmp rather than photo.xmp. Where photo.jpg exists beside Photo.jpg,
// photo.xmp belongs to photo.jpg. These rows need a file system that tells case apart.
TEST_F(Loading, FindsTheSidecar)
{
    // photo.xmp may also belong to a raw file of that name, so the file noted in its packet
    // counts. A renamed file is accepted if the extension agrees: DSC.1.NEF fits photo.nef, while
    // photo.NEF does not fit photo.jpg. The name photo.jpg.xmp is clear by itself, and that
    // sidecar is taken even if it mentions a raw file.
    const struct {
        QString picture;
        std::vector<std::pair<QString, std::string>> sidecars;
        std::string found;
    } cases[] = {
        {"photo.jpg", {{"photo.xmp", "a"}, {"photo.jpg.xmp", "b"}}, "a"},
        {"photo.jpg", {{"photo.jpg.xmp", "b"}}, "b"},
        {"photo.jpg", {{"photo.XMP", "c"}}, "c"},
        {"photo.jpg", {{"photo.Xmp", "d"}}, "d"},
        {"ÉTÉ.JPG", {{"été.jpg.xmp", "e"}}, "e"},
        {"Photo.jpg", {{"photo.xmp", "a"}, {"Photo.jpg.xmp", "b"}}, "b"},
        {"Photo.jpg", {{"photo.xmp", "a"}, {"photo.jpg", "another picture"}}, ""},
        {"photo.jpg", {{"photo.xmp", "xmpMM:PreservedFileName=\"photo.nef\""}}, ""},
        {"a & b.jpg",
         {{"a & b.xmp", "xmpMM:PreservedFileName=\"A &amp; B.JPG\""}},
         "xmpMM:PreservedFileName=\"A &amp; B.JPG\""},
        {"photo.jpg", {{"photo.xmp", "photoshop:SidecarForExtension=\"NEF\""}}, ""},
        {"photo.jpg", {{"photo.xmp", "<crs:RawFileName>photo.NEF</crs:RawFileName>"}}, ""},
        {"photo.jpg", {{"photo.jpg.xmp", "crs:RawFileName='photo.NEF'"}}, "crs:RawFileName='photo.NEF'"},
        {"photo.nef", {{"photo.xmp", "crs:RawFileName='DSC.1.NEF'"}}, "crs:RawFileName='DSC.1.NEF'"},
        {"trip.nef",
         {{"trip.xmp", "xmpMM:PreservedFileName=\"DSC_1.NEF\""}},
         "xmpMM:PreservedFileName=\"DSC_1.NEF\""},
        {"photo.jpg", {{"photo.xmp", "photoshop:SidecarForExtension=\"CR2\""}, {"photo.jpg.xmp", "b"}}, "b"},
        {"photo.xmp", {{"photo.xmp.xmp", "a"}}, ""},
        {"photo.jpg", {{"photo.xmp", ""}}, ""},
    };
    for (const auto& example : cases) {
        for (const auto& [name, packet] : example.sidecars)
            write(name, packet);
        write(example.picture, makeJpeg({}));
        EXPECT_EQ(packetOf(example.picture), example.found) << example.picture.toStdString() << names();
        // The next case must not see these sidecars, so the folder is removed and made again under
        // the same path.
        m_folder.remove();
        QDir().mkpath(m_folder.path());
    }
}

TEST_F(Loading, MarksARawFilesSettingsAsApplied)
{
    write("photo.xmp",
          "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
          "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
          "<rdf:Description rdf:about='' xmlns:crs='http://ns.adobe.com/camera-raw-settings/1.0/' "
          "crs:Exposure2012='+1.50'/></rdf:RDF></x:xmpmeta>");
    // Both files hold the same JPEG data and find the same sidecar, so the difference comes from
    // the name. The settings tell how to develop raw data, and the picture from the raw file gets
    // them marked as applied already.
    for (const char* const name : {"photo.nef", "photo.jpg"}) {
        write(name, makeJpeg({}));
        const std::string packet = packetOf(name);
        EXPECT_NE(packet.find("+1.50"), std::string::npos) << name;
        EXPECT_EQ(packet.find("AlreadyApplied") != std::string::npos, std::string(name) == "photo.nef")
            << name;
    }
}

// Other programs might believe the picture's own packet.
TEST_F(Loading, KeepsOnlyTheSidecarsPacketUnlessItIsDamaged)
{
    // The length of 29 takes in the zero after the 28 characters, which ends the name in the JPEG
    // segment.
    const std::string name("http://ns.adobe.com/xap/1.0/", 29);
    const std::string own = "<x:xmpmeta xmlns:x='adobe:ns:meta/'/>", sidecar = own + ' ';
    // The sidecar differs from the picture's packet by one space, which tells which of them was
    // kept. The second sidecar has an element that is not closed, so the picture's own packet
    // stays.
    for (const auto& [stored, found] :
         {std::pair(sidecar, sidecar), {"<x:xmpmeta><open></x:xmpmeta>", own}}) {
        write("photo.jpg", makeJpeg({8, 8, 128, 3, {{0xE1, name + own}}}));
        write("photo.xmp", stored);
        TvkLoadParams params(path("photo.jpg"), MySingleton<TVKSettings>::instance().load, false);
        params.Flags |= tvkLoadMetadata;
        Picture picture;
        ASSERT_EQ(TVK::load(path("photo.jpg"), picture, params, nullptr), tvkOk);
        const _tvk_metadatentry* const xmp = tvkMetadataGetConst(picture.Metadata, tvkMetaXmp);
        ASSERT_NE(xmp, nullptr);
        EXPECT_EQ(std::string(xmp->Data, xmp->Data + xmp->Size), found);
        EXPECT_EQ(tvkMetadataGetConst(xmp->Next, tvkMetaXmp), nullptr);
    }
}

TEST_F(Loading, AddsToASidecarWhatOnlyThePictureHas)
{
    const auto packet = [](const std::string& subject, const std::string& properties) {
        return "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
               "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description rdf:about='" +
               subject + "' xmlns:xmp='http://ns.adobe.com/xap/1.0/' " + properties +
               "/></rdf:RDF></x:xmpmeta>";
    };
    write("photo.jpg", makeJpeg({8,
                                 8,
                                 128,
                                 3,
                                 {{0xE1, std::string("http://ns.adobe.com/xap/1.0/\0", 29) +
                                             packet("uuid:1", "xmp:Nickname='own' xmp:Label='own'")}}}));
    // Rating is in the sidecar alone, Nickname in the picture alone and Label in both, where the
    // sidecar wins: 3, newer, own. The different subjects must not keep the packets from being
    // merged.
    write("photo.xmp", packet("uuid:2", "xmp:Rating='3' xmp:Label='newer'"));
    TvkLoadParams params(path("photo.jpg"), MySingleton<TVKSettings>::instance().load, false);
    params.Flags |= tvkLoadMetadata;
    Picture picture;
    TvkFileInfo info;
    ASSERT_EQ(TVK::load(path("photo.jpg"), picture, params, &info), tvkOk);
    EXPECT_FALSE(info.PictureFlags & tvkPictureHoldsMore);
    const XmpMeta xmp(picture.Metadata);
    EXPECT_EQ(xmp.getTag("xmp.Rating") + xmp.getTag("xmp.Label") + xmp.getTag("xmp.Nickname"), "3newerown");
}

// Three colours in a row above three others, with its orientation stored as EXIF or, for 0, not at all.
Picture storedPicture(int orientation)
{
    Picture picture(tvkTypeRgb, {{1, 1, 1, 2, 2, 2, 3, 3, 3}, {4, 4, 4, 5, 5, 5, 6, 6, 6}});
    // Tag 274 is the orientation and type 3 a 16-bit number, whose value fits into the first byte.
    _tvk_exifentry entry = {274, 3, tvkExifIfd0, 1, {(unsigned char)orientation}, 0, nullptr};
    const _tvk_exiftable table = {false, 1, &entry};
    picture.Metadata = ExifBuild(&table);
    return picture;
}

// Reads the first channel, as all three are equal here, and needs colours of one digit. Each row
// ends with a space, so the text shows the shape too: 14 25 36 is two wide and three high.
std::string numbersOf(const TVK_BITMAP& picture)
{
    std::string numbers;
    for (int y = 0; y < picture.Height; ++y) {
        for (int x = 0; x < picture.Width; ++x)
            numbers += std::to_string(colourAt(picture, x, y)[0]);
        numbers += ' ';
    }
    return numbers;
}

TEST_F(Loading, TurnsPicturesUpright)
{
    // Indexed by orientation - 1. Orientation 6 asks for a quarter turn clockwise: the left column
    // 1, 4 becomes the top row, read as 41.
    const struct {
        const char* seen;
        unsigned turnCode;
    } cases[] = {{"123 456 ", 0},    {"321 654 ", 0},  {"654 321 ", 17},  {"456 123 ", 0},
                 {"14 25 36 ", 128}, {"41 52 63 ", 1}, {"63 52 41 ", 16}, {"36 25 14 ", 16}};
    for (int orientation = 1; orientation <= 8; ++orientation) {
        SCOPED_TRACE(orientation);
        Picture picture = storedPicture(orientation);
        TvkFileInfo info;
        // The size in the file equals that of the pixels, which says that the reader has not
        // turned them. With the sides swapped, orientations 5 to 8 could pass for done already.
        info.Width = picture.Width;
        info.Height = picture.Height;
        // 99 stands in no row, so a code that is not written shows even where 0 is due.
        unsigned turnCode = 99;
        EXPECT_EQ(TVK::checkEXIFOrientation(&picture, &info, true, false, &turnCode), orientation > 1);
        EXPECT_EQ(numbersOf(picture), cases[orientation - 1].seen);
        EXPECT_EQ(turnCode, cases[orientation - 1].turnCode);
        EXPECT_EQ(info.Width, picture.Width);
        int stored = 0;
        EXPECT_TRUE(EXIFGetOrientation(picture.Metadata, &stored));
        EXPECT_EQ(stored, 1);
    }
}

TEST_F(Loading, TurnsNoPictureTwice)
{
    // The reader has turned the pixels, and says so.
    Picture done = storedPicture(6);
    TvkFileInfo info;
    info.PictureFlags = tvkPictureOrientationDone;
    // Nothing is turned here, hence false, but the stored orientation still becomes 1.
    EXPECT_FALSE(TVK::checkEXIFOrientation(&done, &info, true, false));
    int stored = 0;
    EXPECT_TRUE(EXIFGetOrientation(done.Metadata, &stored));
    EXPECT_EQ(stored, 1);

    // It has turned them, and only the size in the file tells.
    Picture crossed = storedPicture(8);
    // The pixels are 3 by 2 while the file says 2 by 3. Orientation 8 swaps the sides, so they
    // must have been turned already. Orientations 2 to 4 keep the sides and give no such sign.
    info.PictureFlags = 0;
    info.Width = 2;
    info.Height = 3;
    EXPECT_FALSE(TVK::checkEXIFOrientation(&crossed, &info, true, false));
    EXPECT_EQ(numbersOf(crossed), "123 456 ");
    EXPECT_EQ(info.Width, 3);
    EXPECT_TRUE(EXIFGetOrientation(crossed.Metadata, &stored));
    EXPECT_EQ(stored, 1);  // or every viewer would turn the output once more
}

TEST_F(Loading, TurningByExifLeavesNoOrientationInXmp)
{
    Picture picture = storedPicture(7);
    XmpMeta xmp(picture.Metadata);
    xmp.setTag("tiff.Orientation", "7");
    ASSERT_TRUE(xmp.toData(picture.Metadata));
    // The second round finds both orientations at 1 and must leave the pixels alone, yet it still
    // returns true.
    for (int time = 0; time < 2; ++time) {
        EXPECT_TRUE(TVK::applyEXIFOrientation(&picture));
        EXPECT_EQ(numbersOf(picture), "63 52 41 ");
        EXPECT_EQ(XmpMeta(picture.Metadata).getTag("tiff.Orientation"), "1");
    }
}

// A face at the colour 1, as two groups of programs note it.
std::string packetWithFace(const std::string& x)
{
    // The first form gives the centre and size, the second the left, top, width and height. With x
    // = 0.125 both mean one place: 0 + 0.25 / 2 = 0.125 and 0 + 0.5 / 2 = 0.25. In 3 by 2 pixels
    // this centre lies in the first pixel. Other values of x change the first form alone.
    return R"(<x:xmpmeta xmlns:x='adobe:ns:meta/'>
        <rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description rdf:about=''
            xmlns:r='http://www.metadataworkinggroup.com/schemas/regions/'
            xmlns:a='http://ns.adobe.com/xmp/sType/Area#'
            xmlns:d='http://ns.adobe.com/xap/1.0/sType/Dimensions#'
            xmlns:MP='http://ns.microsoft.com/photo/1.2/'
            xmlns:i='http://ns.microsoft.com/photo/1.2/t/RegionInfo#'
            xmlns:f='http://ns.microsoft.com/photo/1.2/t/Region#'>
        <r:Regions rdf:parseType='Resource'><r:AppliedToDimensions d:w='3' d:h='2' d:unit='pixel'/>
        <r:RegionList><rdf:Bag><rdf:li rdf:parseType='Resource'><r:Name>Eva</r:Name>
        <r:Area a:x=')" +
           x + R"(' a:y='0.25' a:w='0.25' a:h='0.5' a:unit='normalized'/></rdf:li></rdf:Bag></r:RegionList>
        </r:Regions><MP:RegionInfo rdf:parseType='Resource'><i:Regions><rdf:Bag>
        <rdf:li f:Rectangle='0, 0, 0.25, 0.5' f:PersonDisplayName='Eva'/></rdf:Bag></i:Regions></MP:RegionInfo>
        </rdf:Description></rdf:RDF></x:xmpmeta>)";
}

TEST_F(Loading, FacesTurnWithTheirPicture)
{
    const std::string packet = packetWithFace("0.125");
    for (int orientation = 1; orientation <= 8; ++orientation) {
        SCOPED_TRACE(orientation);
        Picture picture = storedPicture(orientation);
        tvkMetadataSet(tvkMetadataGet(&picture.Metadata, tvkMetaXmp, true), packet.data(), packet.size());
        EXPECT_TRUE(TVK::applyEXIFOrientation(&picture));
        const XmpMeta xmp(picture.Metadata);
        const std::string face = "mwg-rs.Regions/mwg-rs:RegionList[1]/mwg-rs:";
        const auto number = [&](const std::string& name) {
            return QString::fromStdString(xmp.getTag(name)).toDouble();
        };
        const double x = number(face + "Area/stArea:x"), y = number(face + "Area/stArea:y");
        // With orientation 6, x becomes 1 - 0.25 = 0.75 and y becomes 0.125. In the turned picture
        // of 2 by 3 that is column 1 of row 0, where the colour 1 now is.
        EXPECT_EQ(colourAt(picture, int(x * picture.Width), int(y * picture.Height))[0], 1);
        EXPECT_EQ(number(face + "Area/stArea:w"), orientation > 4 ? 0.5 : 0.25);
        EXPECT_EQ(number("mwg-rs.Regions/mwg-rs:AppliedToDimensions/stDim:w"), picture.Width);
        EXPECT_EQ(xmp.getTag(face + "Name"), "Eva");
        const std::string other = xmp.getTag("MP.RegionInfo/MPRI:Regions[1]/MPReg:Rectangle");
        const QStringList sides = QString::fromStdString(other).split(", ");
        ASSERT_EQ(sides.size(), 4);
        // Exact comparison works because these numbers are multiples of 1/8, which a double holds
        // exactly.
        EXPECT_EQ(sides[0].toDouble() + sides[2].toDouble() / 2, x);
        EXPECT_EQ(sides[1].toDouble() + sides[3].toDouble() / 2, y);

        Picture again = storedPicture(orientation);  // as programs note it that see the upright picture
        xmp.toData(again.Metadata);
        EXPECT_TRUE(TVK::applyEXIFOrientation(&again));
        // The packet now names sides of 2 by 3 while the stored pixels are 3 by 2, which tells
        // that the faces are upright already and must stay. Up to orientation 4 the sides are the
        // same either way and tell nothing, so nothing is compared.
        if (orientation > 4) {
            const XmpMeta same(again.Metadata);
            EXPECT_EQ(same.getTag(face + "Area/stArea:x"), xmp.getTag(face + "Area/stArea:x"));
            EXPECT_EQ(same.getTag("MP.RegionInfo/MPRI:Regions[1]/MPReg:Rectangle"), other);
        }

        removeFacePlaces(picture.Metadata);
        const XmpMeta rest(picture.Metadata);
        EXPECT_FALSE(rest.has(face + "Area") || rest.has("MP.RegionInfo/MPRI:Regions[1]/MPReg:Rectangle"));
        EXPECT_EQ(rest.getTag(face + "Name"), "Eva");
    }
}

TEST_F(Loading, FacesTurnWithWhatTheReaderHasTurned)
{
    const std::string area = "mwg-rs.Regions/mwg-rs:RegionList[1]/mwg-rs:Area/stArea:";
    const std::string packet = packetWithFace("0.125");
    Picture picture = storedPicture(1);
    tvkMetadataSet(tvkMetadataGet(&picture.Metadata, tvkMetaXmp, true), packet.data(), packet.size());
    splitXmp(picture.Metadata, 900);  // as JPEG files store long packets
    ASSERT_TRUE(tvkMetadataGetConst(picture.Metadata, tvkMetaExtendedXmp));
    TvkFileInfo info;
    info.PictureFlags = tvkPictureOrientationDone;
    // Bottom and right together mean a half turn, so the face goes to 1 - 0.125 = 0.875 and 1 -
    // 0.25 = 0.75. The result is false all the same, as no pixel is moved here.
    info.Origin = OriginBottom | OriginRight;
    EXPECT_FALSE(TVK::checkEXIFOrientation(&picture, &info, true, false));
    const XmpMeta turned(picture.Metadata);
    EXPECT_EQ(QString::fromStdString(turned.getTag(area + 'x')).toDouble(), 0.875);
    EXPECT_EQ(QString::fromStdString(turned.getTag(area + 'y')).toDouble(), 0.75);
}

TEST_F(Loading, FacesWithUnreadablePlacesKeepTheirNames)
{
    const std::string face = "mwg-rs.Regions/mwg-rs:RegionList[1]/mwg-rs:";
    // A decimal comma, a value far outside 0 to 1, no number and no text. Such a place cannot be
    // turned and would point at the wrong spot afterwards, so it goes while the name stays.
    for (const char* const x : {"0,125", "48", "nan", ""}) {
        SCOPED_TRACE(x);
        const std::string packet = packetWithFace(x);
        Picture picture = storedPicture(6);
        tvkMetadataSet(tvkMetadataGet(&picture.Metadata, tvkMetaXmp, true), packet.data(), packet.size());
        EXPECT_TRUE(TVK::applyEXIFOrientation(&picture));
        const XmpMeta xmp(picture.Metadata);
        EXPECT_FALSE(xmp.has(face + "Area"));
        EXPECT_EQ(xmp.getTag(face + "Name"), "Eva");
    }
}

TEST_F(Loading, RendersSvgDocuments)
{
    write("a.svg",
          "<svg xmlns='http://www.w3.org/2000/svg' width='80' height='40'>"
          "<rect x='40' width='40' height='40' fill='#ff0000'/></svg>");
    Picture picture, thumbnail;
    TvkFileInfo info;
    ASSERT_EQ(TVK::load(path("a.svg"), picture, &info), tvkOk);
    EXPECT_EQ(info.Width, 80);
    EXPECT_EQ(info.NumberOfImages, 1);
    // The left half is not painted. The loaded picture keeps it transparent, while the thumbnail
    // below has it laid over a light grey of 240 and is opaque.
    EXPECT_EQ(colourAt(picture, 1, 1)[3], 0);
    EXPECT_EQ(colourAt(picture, 60, 1), (Colour{255, 0, 0, 255}));
    ASSERT_TRUE(TVK::loadThumbnail(path("a.svg"), &thumbnail, 40, 40, TvkLoadParams(), nullptr));
    EXPECT_EQ(colourAt(thumbnail, 1, 1), (Colour{240, 240, 240, 255}));

    // A million by a million pixels would need terabytes, so loading must report an error.
    write("b.svg", "<svg xmlns='http://www.w3.org/2000/svg' width='1000000' height='1000000'/>");
    Picture none;
    EXPECT_NE(TVK::load(path("b.svg"), none, nullptr), tvkOk);
}

TEST_F(Loading, MakesThumbnailPixelsSquare)
{
    Picture fax;
    paint(&fax, tvkTypeGrey, 300, 100);
    fax.Xdpi = 200;
    fax.Ydpi = 100;
    TvkSaveParams params;
    params.Format = int16_t(tvkFormatGetIndex("jpeg"));
    ASSERT_EQ(TVK::save(path("fax.jpg"), fax, params), tvkOk);
    TVKLoadSettings settings;
    settings.useEmbeddedThumb = false;
    const auto sizeFor = [&](int height) {
        return TVK::loadThumbnail(path("fax.jpg"), 300, height, settings, nullptr).size();
    };
    EXPECT_EQ(sizeFor(200), QSize(300, 100));
    settings.correctThumbnailAspect = true;
    // At 200 by 100 dpi a pixel is twice as high as wide: 300 by 100 pixels are 1.5 by 1 inches,
    // shown as 300 by 200. Where the height is limited to 100, that shrinks to 150 by 100.
    EXPECT_EQ(sizeFor(200), QSize(300, 200));
    EXPECT_EQ(sizeFor(100), QSize(150, 100));
}

}  // namespace
