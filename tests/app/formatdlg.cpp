// The options of picture formats: their panels, the dialogs around them, and the choice of the output format.
#include <QDialogButtonBox>
#include <QPushButton>
#include <QTabWidget>
#include <QtTest>

#include "app/core/settings/tvksettings.h"
#include "app/formatdlg/formatchoice.h"
#include "app/formatdlg/read/readsettings.h"
#include "app/formatdlg/write/writepanels.h"
#include "app/formatdlg/write/writesettings.h"
#include "libtvk/api/formats.h"
#include "libtvk/api/library.h"
#include "tests/app/support/application.h"
#include "tests/app/support/widgets.h"

namespace {

// Checks the option panels, the dialogs around them and the output format choice through real
// widgets. Settings go in as key=value text and come out as the text a user would read, so most
// checks compare plain strings. The two case tables run through checkPanel(), which combines
// loaded(), shown() and stored(). Dialog tests hand a callback to onDialog() before the call that
// opens the dialog, and the callback ends by pressing a button. The environment starts the library
// before the first test and closes it after the last.
class Library : public testing::Environment {
    void SetUp() override { tvkInitLibraryEx(false, nullptr, 0); }
    void TearDown() override { tvkExitLibrary(); }
};

// GoogleTest takes ownership of the environment. The variable exists only so that the call runs
// during static initialization, before the tests start.
testing::Environment* const library = testing::AddGlobalTestEnvironment(new Library);

// Never written to disk while the tests run.
QSettings& emptyStore()
{
    // The folder must be declared before the store: statics are destroyed in reverse order, so the
    // store can still write its file when it goes, and the folder is removed after it.
    static const QTemporaryDir folder;
    static QSettings store(folder.filePath("settings.ini"), QSettings::IniFormat);
    // Every caller shares this one store, and each call wipes it. A caller has to copy out what it
    // needs before anything calls emptyStore() again.
    store.clear();
    return store;
}

// A record as its settings file holds it.
template <class Record>
QStringList stored(const Record& record)
{
    QSettings& store = emptyStore();
    record.save("Group", store);
    QStringList lines;
    // Cuts off the group, so "Group/JPEGQuality" with the value 37 becomes "JPEGQuality=37", the
    // form that loaded() reads.
    for (const QString& key : store.allKeys())
        lines += key.section('/', 1) + '=' + store.value(key).toString();
    return lines;
}

// The reverse of stored(): reads lines such as "PNGFilter=4" back into a record. Keys that no line
// names get whatever load() falls back on, which is why a panel case lists only a few settings and
// still shows, for instance, "Quality: 80". Only the first '=' separates, so a value may contain
// more of them.
template <class Record>
Record loaded(const QStringList& lines)
{
    QSettings& store = emptyStore();
    for (const QString& line : lines)
        store.setValue("Group/" + line.section('=', 0, 0), line.section('=', 1));
    Record record;
    record.load("Group", store);
    return record;
}

// What a user finds in a panel, from top to bottom. What can't be changed stands in brackets.
QString shown(const QWidget* panel)
{
    QStringList texts;
    // The search follows the object tree and not the layout, so the expected texts also depend on
    // the order in which a panel creates its controls.
    for (QWidget* const widget : panel->findChildren<QWidget*>()) {
        QString text = nameOf(widget).trimmed();
        // Only these three kinds are reported. Labels, sliders and the line edit inside a spin box
        // fall through to the continue; otherwise a number could appear twice.
        if (const auto* const combo = qobject_cast<QComboBox*>(widget))
            text += ": " + combo->currentText();
        else if (const auto* const box = qobject_cast<QAbstractSpinBox*>(widget))
            text += ": " + box->text();
        else if (const auto* const button = qobject_cast<QAbstractButton*>(widget))
            text = (button->isChecked() ? "+" : "-") + text;
        else
            continue;
        // A control also counts as disabled when a parent widget is, so a greyed group puts each
        // of its controls in brackets.
        texts += widget->isEnabled() ? text : '[' + text + ']';
    }
    return texts.join(", ");
}

// One row: the factory of a panel, the settings to load, separated by single spaces, and the text
// that shown() must then give. The caller owns the created panel.
template <class Record>
struct PanelCase {
    std::function<OptionPanel<Record>*()> create;
    const char *settings, *look;
};

// Several rows of one panel show how a choice enables other controls. TIFFCompress=4 selects ZIP
// and greys the quality, while 5 selects JPEG and frees it. JP2KMode 1, 2 and 3 each free just the
// number beside the chosen button. In the AVIF rows, a lossless part shows its range greyed as 0
// to 63, and the format can be changed only while colour is lossy.
const PanelCase<TVKSaveSettings> writeCases[] = {
    {createJpegPanel,
     "JPEGQuality=37 JPEGProgressive=true JPEGDCTMethod=2 JPEGSmoothFactor=4 JPEGSubSampling=1",
     "Quality: 37, +Progressive, -Optimize Huffman table, DCT Method: Float (best but slowest), Smoothing "
     "factor: 4, Subsampling factor: 2x1,1x1,1x1 (4:2:2), +Rebuild embedded EXIF thumbnail, -Use estimated "
     "quality (when possible)"},
    {createJpegPanel, "JPEGOptimizeHuffmanTable=true JPEGRebuildThumb=false useOriginalJPEGQuality=true",
     "Quality: 80, -Progressive, +Optimize Huffman table, DCT Method: Slow, Smoothing factor: 0, Subsampling "
     "factor: 2x2,1x1,1x1 (default), -Rebuild embedded EXIF thumbnail, +Use estimated quality (when "
     "possible)"},
    {createPngPanel, "PNGCompressionLevel=9 PNGFilter=4", "-Interlaced, Compression level: 9, Filter: Paeth"},
    {createTiffPanel, "TIFFBinaryCompress=6 TIFFCompress=4 TIFFQuality=70 TIFFOnlyOneStrip=true",
     "Compression for black&white picture: CCITT G4, Compression for color picture: ZIP, [Quality: 70], "
     "+Only one strip"},
    {createTiffPanel, "TIFFCompress=5 TIFFQuality=70",
     "Compression for black&white picture: None, Compression for color picture: JPEG, Quality: 70, -Only one "
     "strip"},
    {createBmpPanel, "OS2Header=true", "-RLE compression (4,8 bits), +OS/2 BMP"},
    {createGifPanel, "GIFInterlaced=true", "+Interlaced, -GIF 87a"},
    {createPcxPanel, "PCXCompress=true", "+RLE compression"},
    {createTgaPanel, "TGABottomUp=true", "-RLE compression, +Bottom-up orientation"},
    {createWebpPanel, "WebPPreset=1 WebPMethod=1 WebPFileSize=500 WebPCompress=6 WebPSharpYuv=true",
     "Save preset: Photo, -Quality, [Quality: 80], -Lossless, +File size (kbytes), File size (kbytes): 500, "
     "Compression method: 6, Filter strength: 60, Filter sharpness: 0, +Use sharp (and slow) RGB->YUV "
     "conversion"},
    {createWebpPanel, "WebPMethod=2 WebPQuality=10 WebPStrength=20 WebPSharpness=3",
     "Save preset: Default, -Quality, [Quality: 10], +Lossless, -File size (kbytes), [File size (kbytes): "
     "128], Compression method: 4, Filter strength: 20, Filter sharpness: 3, -Use sharp (and slow) RGB->YUV "
     "conversion"},
    {createJp2kPanel, "JP2KMode=1 JP2KQuality=30",
     "-Lossless compression, +Quality, Quality: 30, -Compression rate: 1 to, [Compression rate: 1 to: 4], "
     "-File size (kbytes), [File size (kbytes): 100]"},
    {createJp2kPanel, "JP2KMode=2 JP2KRatio=12",
     "-Lossless compression, -Quality, [Quality: 80], +Compression rate: 1 to, Compression rate: 1 to: 12, "
     "-File size (kbytes), [File size (kbytes): 100]"},
    {createJp2kPanel, "JP2KMode=3 JP2KFileSize=900",
     "-Lossless compression, -Quality, [Quality: 80], -Compression rate: 1 to, [Compression rate: 1 to: 4], "
     "+File size (kbytes), File size (kbytes): 900"},
    {createJpegXrPanel, "JpegXRQuality=100 JpegXRColorFormat=2 JpegXRFilter=1",
     "Quality: 100, Internal color format: YUV 420, Overlapped block filtering: HP only"},
    {createHeicPanel, "HeicQuality=55", "Quality: 55"},
    {createJpegXlPanel, "JpegXLEffort=3", "+Lossless compression, -Quality, [Quality: 80], Compression: 3"},
    {createJpegXlPanel, "JpegXLLossless=false JpegXLQuality=40",
     "-Lossless compression, +Quality, Quality: 40, Compression: 7"},
    {createAvifPanel, "AvifFormat=2 AvifSpeed=7 AvifColorLossless=false AvifColorMin=10 AvifColorMax=50",
     "Format: 420, Speed: 7, -Lossless, Min: 10, Max: 50, +Lossless, [Min: 0], [Max: 63]"},
    {createAvifPanel, "AvifAlphaLossless=false AvifAlphaMin=11 AvifAlphaMax=51",
     "[Format: 444], Speed: 5, +Lossless, [Min: 0], [Max: 63], -Lossless, Min: 11, Max: 51"},
    {createPdfPanel, "PDFBinaryCompress=1 PDFGreyscaleCompress=2 PDFColorCompress=4 PDFJpegQuality=60",
     "B&W: FAX, Grayscale: LZW, Color: JPEG, Quality: 60"},
};

// In the raw rows the bit depth decides what else can be chosen: type 6 shows as CMYK at 64 bits.
// A depth of 12 is not offered, so the panel falls back to 8 bits and Greyscale, and the byte
// order is greyed. Numbers appear as the spin boxes format them, 1.8 as "1.80".
const PanelCase<TVKLoadSettings> readCases[] = {
    {createReadCameraRawPanel,
     "RAWFlag=1 RAWAutoBalance=false RAWCameraBalance=true RAWBrightness=1.5 RAWRedScaling=2 "
     "RAWBlueScaling=3",
     "Use: Half size, +Use Embedded color matrix, -Use Automatic white balance, +Use Camera white balance, "
     "+Automatic brightness, Brightness: 1.50, Red scaling: 2.00, Blue scaling: 3.00, +Convert to sRGB"},
    {createReadCameraRawPanel, "RAWAutoBrightness=false RAWColorMatrix=false RAWsRGB=false",
     "Use: Full size, -Use Embedded color matrix, +Use Automatic white balance, -Use Camera white balance, "
     "-Automatic brightness, Brightness: 1.00, Red scaling: 1.00, Blue scaling: 1.00, -Convert to sRGB"},
    {createReadPdfPanel, "PDFDpi=300 PDFPageSize=6 PDFCIE=true",
     "Resolution: 300, Page size: A4, +Use CIE color"},
    {createReadPdfPanel, "PDFPageSize=12", "Resolution: 72, Page size: Letter, -Use CIE color"},
    {createReadOpenExrPanel, "EXRGamma=1.8", "Gamma: 1.80"},
    {createReadHdriPanel, "HDRGamma=1.7", "Gamma: 1.70"},
    {createReadPsdPanel, "PSDFixAlpha=true", "+Fix alpha channel"},
    {createReadPcdPanel, "PCDBase=4", "PCD size: Base 16 (2048x3072)"},
    {createReadFitsPanel, "FITSMode=3", "FITS Display: Squared root"},
    {createReadRawPanel, "RAWWidth=640 RAWHeight=480 RAWOffset=12 RAWBpp=16 channelType=8 byteOrder=1",
     "Width: 640, Height: 480, Header size: 12, Bits per pixel: 16, Channel type: 5:6:5, [+Interleaved], "
     "Byte order: MSBF"},
    {createReadRawPanel, "RAWBpp=32 channelType=10 channelOrder=1",
     "Width: 256, Height: 256, Header size: 0, Bits per pixel: 32, Channel type: Greyscale, [-Interleaved], "
     "Byte order: LSBF"},
    {createReadRawPanel, "RAWBpp=64 channelType=6",
     "Width: 256, Height: 256, Header size: 0, Bits per pixel: 64, Channel type: CMYK, +Interleaved, Byte "
     "order: LSBF"},
    {createReadRawPanel, "RAWBpp=12 channelType=6",
     "Width: 256, Height: 256, Header size: 0, Bits per pixel: 8, Channel type: Greyscale, [+Interleaved], "
     "[Byte order: LSBF]"},
};

// Checks a row in two steps: first the look of the loaded settings against the table, then whether
// a second panel, fed only with what the first gives back, looks the same. It uses no fatal
// assertion, so a failing row doesn't keep the next ones from running.
template <class Record>
void checkPanel(const PanelCase<Record>& row)
{
    SCOPED_TRACE(row.settings);
    const std::unique_ptr<OptionPanel<Record>> panel(row.create()), other(row.create());
    EXPECT_EQ(namelessControls(panel.get()).join(' '), "");

    panel->set(loaded<Record>(QString(row.settings).split(' ')));
    EXPECT_EQ(shown(panel.get()), row.look);

    // Whatever the user sets comes back, also out of the settings file.
    for (int turn = 0; turn < 14; ++turn) {
        // The panel isn't reset between turns, so each turn starts from the state that the one
        // before has left.
        turnAll(panel.get(), turn);
        // A fresh record each time: a field that get() forgets keeps its default and shows up as a
        // difference below.
        Record record;
        panel->get(record);
        // The way through text also finds fields that are missing in save() or load(). The second
        // panel is reused, so set() must replace everything from the last turn.
        other->set(loaded<Record>(stored(record)));
        EXPECT_EQ(shown(other.get()), shown(panel.get()));
    }
}

TEST(FormatPanels, ShowTheSettingsAndGiveThemBack)
{
    for (const auto& row : writeCases)
        checkPanel(row);
    for (const auto& row : readCases)
        checkPanel(row);
}

// The record is both input and output, so the values read at the end come from the controls. A
// quality of 150 becomes 100 and a smoothing of 25 becomes 10, but the unknown DCT method 9
// becomes the first entry, 0, and not the nearest one.
TEST(FormatPanels, KeepToTheirRanges)
{
    TVKSaveSettings record;
    record.JPEGQuality = 150;
    record.JPEGSmoothFactor = 25;
    record.JPEGDCTMethod = 9;
    const std::unique_ptr<DlgWriteSettingsPanel> panel(createJpegPanel());
    panel->set(record);
    panel->get(record);
    EXPECT_EQ(record.JPEGQuality, 100);
    EXPECT_EQ(record.JPEGSmoothFactor, 10);
    EXPECT_EQ(record.JPEGDCTMethod, 0);
}

TEST(FormatPanels, MoveSliderAndNumberTogether)
{
    const std::unique_ptr<DlgWriteSettingsPanel> panel(createJpegPanel());
    TVKSaveSettings record;
    panel->set(record);
    auto* const slider = panel->findChild<QSlider*>();
    EXPECT_EQ(slider->value(), record.JPEGQuality);
    // Home moves a slider to its minimum. The 0 that get() then returns shows that the move has
    // reached the panel's value.
    QTest::keyClick(slider, Qt::Key_Home);
    panel->get(record);
    EXPECT_EQ(record.JPEGQuality, 0);
}

// Taking the values from the JPEG panel also changes the program's shared load settings. Both
// states are tried, since one alone could match by default.
TEST(FormatPanels, TellReadersToEstimateTheQualityThatIsUsedAgain)
{
    const std::unique_ptr<DlgWriteSettingsPanel> panel(createJpegPanel());
    for (const bool isWanted : {true, false}) {
        TVKSaveSettings record;
        record.useOriginalJPEGQuality = isWanted;
        panel->set(record);
        panel->get(record);
        EXPECT_EQ(MySingleton<TVKSettings>::instance().load.estimateJPEGQuality, isWanted);
    }
    // Drops the changed shared settings, so that no later test starts with them.
    MySingleton<TVKSettings>::destroy();
}

// Lists the visible boxes in this fixed order, or gives an empty text when none is. A widget is
// visible only while its window is, so this works only on an open dialog. All four boxes must
// exist, as the search result is used unchecked.
QString keepBoxes(const QWidget* dialog)
{
    QStringList names;
    for (const char* const name : {"cbEXIF", "cbIPTC", "cbXMP", "cbICC"}) {
        if (dialog->findChild<QWidget*>(name)->isVisible())
            names += name;
    }
    return names.join(' ');
}

TEST(WriteDialog, ShowsWhatEachFormatCanKeep)
{
    TVKSaveSettings record;
    QStringList tabs;
    onDialog([&](QWidget* dialog) {
        auto* const pages = dialog->findChild<QTabWidget*>();
        for (int page = 0; page < pages->count(); ++page) {
            // The boxes follow the current tab, so the tab has to be switched before they are
            // read.
            pages->setCurrentIndex(page);
            tabs += pages->tabText(page) + ": " + keepBoxes(dialog);
        }
        // Set while the last tab is open, whether the box is visible there or not. The record must
        // take over this one change and leave keepEXIF as it was.
        dialog->findChild<QCheckBox*>("cbXMP")->setChecked(false);
        press(dialog, QDialogButtonBox::Ok);
    });
    EXPECT_TRUE(DlgWriteSettings::show(-1, record, nullptr));
    EXPECT_FALSE(record.keepXMP);
    EXPECT_TRUE(record.keepEXIF);
    // The anchor and the colon leave out tabs whose names only begin or end like these. BMP keeps
    // nothing, hence the empty text after its colon.
    EXPECT_EQ(tabs.filter(QRegularExpression("^(JPEG|PNG|BMP):")).join(", "),
              "JPEG: cbEXIF cbIPTC cbXMP cbICC, PNG: cbIPTC cbXMP cbICC, BMP: ");
}

TEST(WriteDialog, TabKeyGoesFromTopToBottom)
{
    TVKSaveSettings record;
    QStringList stops;
    onDialog([&](QWidget* dialog) {
        dialog->findChild<QTabWidget*>()->setCurrentIndex(1);
        // The focus chain is a ring, so the walk ends when it is back at the dialog. It also
        // passes the controls of hidden tabs, which isVisible() sorts out. Only buttons are
        // collected, so the compression level and the filter of PNG are missing from the expected
        // text.
        for (QWidget* next = dialog->nextInFocusChain(); next != dialog; next = next->nextInFocusChain())
            if (next->isVisible() && qobject_cast<QAbstractButton*>(next))
                stops += nameOf(next);
        press(dialog, QDialogButtonBox::Cancel);
    });
    DlgWriteSettings::show(-1, record, nullptr);
    EXPECT_EQ(stops.join(", "), "Interlaced, Keep IPTC, Keep XMP, Keep ICC profile, OK, Cancel");
}

TEST(WriteDialog, OpensAtItsFirstControl)
{
    TVKSaveSettings record;
    for (int format = -1; format < tvkCount(); ++format) {
        // The -1 stands for the dialog with all formats and must not reach hasSettings(). Formats
        // without options have no dialog to open.
        if (format >= 0 && !TVKSaveSettings::hasSettings(format))
            continue;
        onDialog([&](QWidget* dialog) {
            const QWidget* const first = dialog->focusWidget();
            ASSERT_TRUE(first) << format;
            // With all formats the focus starts on the tab bar, with a single one on an option. It
            // may never start on OK or Cancel.
            EXPECT_EQ(format < 0, qobject_cast<const QTabBar*>(first) != nullptr);
            EXPECT_FALSE(qobject_cast<const QPushButton*>(first)) << tvkFormatGetName(format);
            press(dialog, QDialogButtonBox::Cancel);
        });
        DlgWriteSettings::show(format, record, nullptr);
    }
}

TEST(WriteDialog, ChangesNothingWhenCancelled)
{
    TVKSaveSettings record;
    // The text covers every field that save() writes, without naming them here. It is a copy, so
    // the second stored() call can clear the store.
    const QStringList before = stored(record);
    onDialog([](QWidget* dialog) {
        turnAll(dialog, 1);
        press(dialog, QDialogButtonBox::Cancel);
    });
    EXPECT_FALSE(DlgWriteSettings::show(-1, record, nullptr));
    EXPECT_EQ(stored(record), before);
}

TEST(ReadDialog, HandsAllItsPagesBack)
{
    TVKLoadSettings record;
    onDialog([](QWidget* dialog) {
        dialog->findChild<QCheckBox*>("cbIgnoreErrors")->setChecked(true);
        dialog->findChild<QComboBox*>("cbSize")->setCurrentIndex(5);
        press(dialog, QDialogButtonBox::Ok);
    });
    // The result of the dialog isn't looked at; the two fields, changed by controls found by name,
    // show that OK has handed them over.
    DlgReadSettings(-1, nullptr).showDialog(record);
    EXPECT_TRUE(record.noReadError);
    EXPECT_EQ(record.PCDBase, 5);
}

TEST(OutputFormat, OpensTheOptionsOfTheChosenFormat)
{
    MyFormatComboBox formats;
    MyFormatSettingsButton button;
    TVKSaveSettings record;
    button.setSettings(&record);
    // Connected before any entry is added, because a combo box selects its first entry by itself,
    // and the button has to hear of that.
    QObject::connect(&formats, &MyFormatComboBox::formatChanged, &button,
                     &MyFormatSettingsButton::setFormatIndex);
    EXPECT_FALSE(button.isEnabled());
    formats.addItem("Same as original", -1);
    EXPECT_TRUE(button.isEnabled());
    for (const char* const name : {"xbm", "png"})
        formats.addItem(name, tvkFormatGetIndex(name));

    formats.setCurrentText("xbm");
    EXPECT_FALSE(button.isEnabled());

    formats.setCurrentText("png");
    // Fatal, since click() does nothing on a disabled button and the callback below would then
    // wait for a dialog that never opens.
    ASSERT_TRUE(button.isEnabled());
    onDialog([](QWidget* dialog) {
        // A single format is shown without tabs, unlike the dialog for -1.
        EXPECT_FALSE(dialog->findChild<QTabWidget*>());
        dialog->findChild<QSpinBox*>("sbPngComp")->setValue(3);
        press(dialog, QDialogButtonBox::Ok);
    });
    button.click();
    EXPECT_EQ(record.PNGCompressionLevel, 3);

    // An empty list counts like "Same as original": the button stays enabled.
    formats.clear();
    EXPECT_TRUE(button.isEnabled());
}

}  // namespace
