/*
 * Holds the tables that give the viewer's options their keys, defaults and ranges, and runs them
 * on reset, load and save. The constructor applies the defaults, load() replaces them with what
 * the "Viewer" group holds, and save() writes the options back. Colours have a table and loops of
 * their own, because StoredOption cannot point to a QColor member. An option is added by declaring
 * the member and giving it one row; without the row it is neither set nor stored.
 */
#include "app/core/settings/viewsettings.h"

#include <climits>

#include "app/core/settings/colorsetting.h"
#include "app/core/settings/generalsettings.h"
#include "app/core/settings/settingshelper.h"
#include "app/core/settings/storedoption.h"
#include "app/core/singleton.h"

namespace {

typedef ViewSettings View;

const char infoTemplateText[] =
    "{File Index} - {Filename}\n"
    "{Format} - {Size KB} KB - {Width}x{Height}\n"
    "({EXIF:Date Taken}) ({EXIF:Make}) ({EXIF:Model}) ({Zoom}%)\n"
    "({Tag status}) ({Rating}) ({Color label}) ";

// Built on the first call, so that the QFont() default is created with the first ViewSettings and
// not during static initialisation. A default has to pass takeValue() for its own member, or
// setOption() asserts: sizes and rectangles need that very type, while a text such as "jpeg" also
// fits a QByteArray. A row without a range admits whatever its member's type can hold; with one, a
// stored zoomFixed of 0 is below 1 and gives 10.
const QVector<StoredOption<View>>& options()
{
    static const QVector<StoredOption<View>> options = {
        {"viewFilter", &View::viewFilter, 0xffffu},
        {"readAhead", &View::readAhead, true},
        {"cacheBehind", &View::cacheBehind, true},
        {"zoomQuality", &View::zoomQuality, 1},
        {"resizeFilter", &View::resizeFilter, 0},
        {"adjustZoomDpi", &View::adjustZoomDpi, true},
        {"ratio", &View::ratio, 0},
        {"fit", &View::fit, 1},
        {"defaultFit", &View::defaultFit, -1},
        {"fullscreenFit", &View::fullscreenFit, 1},
        {"defaultFullscreenFit", &View::defaultFullscreenFit, -1},
        {"resetFit", &View::resetFit, true},
        {"resetXY", &View::resetXY, false},
        {"useZoom", &View::useZoom, false},
        {"zoomFixed", &View::zoomFixed, 10, {1, 1000}},
        {"zoomRelative", &View::zoomRelative, 1.414213562, {1, 100}},
        {"lockZoom", &View::lockZoom, false},
        {"lockZoomFlag", &View::lockZoomFlag, true},
        {"useAnimation", &View::useAnimation, true},
        {"highlightSelection", &View::highlightSelection, true},
        {"selectionGrid", &View::selectionGrid, 1},
        {"savedSelection", &View::savedSelection, QRect()},
        {"scrollbarValue", &View::scrollbarValue, 20},
        {"hideScrollbar", &View::hideScrollbar, true},
        {"useGamma", &View::useGamma, false},
        {"gamma", &View::gamma, 1.2, {0.01, 99.99}},
        {"useSharpen", &View::useSharpen, false},
        {"sharpen", &View::sharpen, 50},
        {"useAlpha", &View::useAlpha, true},
        {"hdpiPixel", &View::hdpiPixel, false},
        {"loop", &View::loop, false},
        {"slideDelay", &View::slideDelay, 2000, {0, INT_MAX}},
        {"slideDir", &View::slideDir, 0},
        {"autoPlay", &View::autoPlay, true},
        {"playVideo", &View::playVideo, true},
        {"loopVideo", &View::loopVideo, false},
        {"videoPlaybar", &View::videoPlaybar, true},
        {"audioVolume", &View::audioVolume, 1.0, {0, 1}},
        {"useChecker", &View::useChecker, true},
        {"checkBoardSize", &View::checkBoardSize, 8, {1, 1000}},
        {"useBorderLine", &View::useBorderLine, false},
        {"full2Monitor", &View::full2Monitor, false},
        {"full2HideTB", &View::full2HideTB, true},
        {"full2HideSB", &View::full2HideSB, true},
        {"fullFloatView", &View::fullFloatView, true},
        {"fullHideMouse", &View::fullHideMouse, true},
        {"useInfo", &View::useInfo, true},
        {"infoOnlyFullscreen", &View::infoOnlyFullscreen, true},
        {"infoTemplate", &View::infoTemplate, infoTemplateText},
        {"infoHTMLTags", &View::infoHTMLTags, true},
        {"infoOpacity", &View::infoOpacity, 70, {0, 100}},
        {"infoFont", &View::infoFont, QFont()},
        {"infoPosition", &View::infoPosition, 0},
        {"titleTemplate", &View::titleTemplate, "{Filename With Ext}"},
        {"showRating", &View::showRating, true},
        {"showRegion", &View::showRegion, false},
        {"lKeyLR", &View::lKeyLR, 1},
        {"lKeyUD", &View::lKeyUD, 0},
        {"spaceKey", &View::spaceKey, 0},
        {"lButtonAction", &View::lButtonAction, 1},
        {"lButtonCtrlAction", &View::lButtonCtrlAction, 0},
        {"mButtonAction", &View::mButtonAction, 2},
        {"rButtonAction", &View::rButtonAction, 0},
        {"rButtonCtrlAction", &View::rButtonCtrlAction, -1},
        {"wheelAction", &View::wheelAction, 0},
        {"wheelCtrlAction", &View::wheelCtrlAction, 2},
        {"multipleView", &View::multipleView, false},
        {"maxViewTab", &View::maxViewTab, 99},
        {"lastTab", &View::lastTab, true},
        {"usePan", &View::usePan, true},
        {"panSize", &View::panSize, QSize(90, 90), {0, 9999}},
        {"prevSize", &View::prevSize, QSize(160, 120), {0, 9999}},
        {"usePlaybar", &View::usePlaybar, true},
        {"histoState", &View::histoState, QByteArray()},
        {"statusBar", &View::statusBar, true},
        {"toolBar", &View::toolBar, true},
        {"pasteKeepRatio", &View::pasteKeepRatio, false},
        {"iconSnapshot", &View::iconSnapshot, false},
        {"defaultFormat", &View::defaultFormat, "jpeg"},
        {"saveFolder", &View::saveFolder, "", pathRange},
        {"saveUseOrg", &View::saveUseOrg, false},
        {"useNewName", &View::useNewName, true},
        {"saveasUseFormat", &View::saveasUseFormat, false},
        {"saveCopy", &View::saveCopy, false},
        {"printSizeUnit", &View::printSizeUnit, 0},
    };
    return options;
}

// load() reads these but save() leaves them out, so a maxCharsFilename entered in the store by
// hand takes effect, while save() does not add the key.
const QVector<StoredOption<View>>& neverWrittenOptions()
{
    static const QVector<StoredOption<View>> options = {{"maxCharsFilename", &View::maxCharsFilename, 32}};
    return options;
}

const struct {
    const char* key;
    QColor View::*member;
    // Becomes an opaque QColor on assignment, since QColor(QRgb) ignores the alpha part.
    QRgb fallback;
    // Passed to both loadColorSetting() and saveColorSetting(), so that a colour is read the way
    // it was written.
    bool keepAlpha;
} colours[] = {
    {"backColor", &View::backColor, qRgb(241, 241, 241), false},
    {"fullBackColor", &View::fullBackColor, qRgb(241, 241, 241), false},
    {"checkerColor1", &View::checkerColor1, qRgb(255, 255, 255), true},
    {"checkerColor2", &View::checkerColor2, qRgb(240, 240, 240), true},
    {"borderLineColor", &View::borderLineColor, qRgb(0, 0, 0), false},
    {"clearColor", &View::clearColor, qRgb(0, 0, 0), false},
    {"infoColor", &View::infoColor, qRgb(0, 0, 0), false},
    {"infoBackColor", &View::infoBackColor, qRgb(255, 255, 255), false},
};

}  // namespace

ViewSettings::ViewSettings()
{
    // The plain numbers and flags have no initialisers in the class, so these two calls are what
    // gives them a value.
    resetOptions(*this, options());
    resetOptions(*this, neverWrittenOptions());
    for (const auto& colour : colours)
        this->*colour.member = colour.fallback;
}

void ViewSettings::load(QSettings& store)
{
    // The keys below name no group, so this has to come before the first read and stay alive until
    // the last.
    const SettingsHelper group(store, "Viewer");
    readOptions(*this, options(), store);
    readOptions(*this, neverWrittenOptions(), store);
    for (const auto& colour : colours)
        this->*colour.member = loadColorSetting(store, colour.key, colour.fallback, colour.keepAlpha);

    // Older versions did not know this kind of file.
    const unsigned addedKind = 0x2;
    // Has to follow readOptions(), which would overwrite the bit. A stored filter of 0x5 becomes
    // 0x7; the default 0xffff has the bit already.
    if (!MySingleton<GeneralSettings>::instance().versionIsGreaterThan("0.64"))
        viewFilter |= addedKind;
}

void ViewSettings::save(QSettings& store) const
{
    const SettingsHelper group(store, "Viewer");
    // Rows are written even where they equal the default, so changing a default in the table has
    // no effect on a store saved earlier.
    writeOptions(*this, options(), store);
    for (const auto& colour : colours)
        saveColorSetting(store, colour.key, this->*colour.member, colour.keepAlpha);
}
