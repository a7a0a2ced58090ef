#include "app/scripts/legacyimport.h"

#include <QFileInfo>
#include <algorithm>
#include <functional>

#include "app/convert/actions/image/lengths.h"
#include "app/convert/actions/image/metadata/cleanmeta.h"
#include "app/scripts/legacyreader.h"
#include "libtvk/api/distort.h"
#include "libtvk/api/pixeltype.h"

namespace {

const int longestPath = 255, longestText = 511, longestFontName = 63;

// A braced list is evaluated from left to right, which is how the parameters of a line are taken in order.
typedef std::vector<ParamList::Param> Values;
typedef std::function<Values(OpRecord& line)> Translate;

Translate fixed(const Values& values = {})
{
    return [=](OpRecord&) { return values; };
}

// Assigns the line's numbers to these keys, and adds the fixed values in `others`.
Translate numbers(const QByteArray& keys, const Values& others, QVariant (*take)(OpRecord&))
{
    return [=](OpRecord& line) {
        Values values = others;
        for (const QByteArray& key : keys.split(' '))
            values.push_back({key, take(line)});
        return values;
    };
}

Translate integers(const char* keys = "value", const Values& others = {})
{
    return numbers(keys, others, [](OpRecord& line) { return QVariant(line.integer()); });
}

Translate reals(const char* keys = "value", const Values& others = {})
{
    return numbers(keys, others, [](OpRecord& line) { return QVariant(line.real()); });
}

// Returns an invalid value if the path is too long, which drops the line.
QVariant takePath(OpRecord& line)
{
    const QString path = line.text();
    return path.size() > longestPath ? QVariant() : QVariant(path);
}

// Size and position

// The form of the width decides whether both values are percentages or differences ("#10").
struct Size {
    explicit Size(OpRecord& line)
        : isRelative(line.peek().startsWith('#')),
          unit(!isRelative && line.peek().endsWith('%') ? unitPercent : unitPixels)
    {
        for (int* const side : {&width, &height})
            *side = OpRecord::integerAtStart(line.text().remove('#'));
    }

    bool isRelative;
    int unit, width, height;
};

Values resize(OpRecord& line)
{
    static const QStringList filters = {
        "quick",   "linear",   "hermite", "gaussian", "bell",
        "bspline", "mitchell", "lanczos", "hanning",  "cubic"};  // as the panel lists them
    const bool keepsRatio = line.integer();
    const int filter = std::max(filters.indexOf(line.text()), 0);
    const Size size(line);
    const int sign = line.integer(), onlyReduce = 1, onlyEnlarge = 2;
    return {{"mode", 0},
            {"width", size.width},
            {"height", size.height},
            {"unit", size.unit},
            {"ratio", keepsRatio},
            {"orientation", line.integer(1) != 0},
            {"enlarge", sign < 0   ? onlyReduce
                        : sign > 0 ? onlyEnlarge
                                   : 0},
            {"resample", filter}};
}

Values canvas(OpRecord& line)
{
    const bool keepsRatio = line.integer();
    const Size size(line);
    const bool isPercent = size.unit == unitPercent;
    return {{"mode", 0},
            {isPercent ? "width2" : "width", size.width},
            {isPercent ? "height2" : "height", size.height},
            {"unit", size.unit},
            {"relative", size.isRelative},
            {"ratio", keepsRatio},
            {"position", line.integer()},
            {"color", line.colour()},
            {"alpha", 255},
            {"orientation", line.integer(1) != 0}};
}

Values rotate(OpRecord& line)
{
    return {
        {"byexif", false}, {"angle", line.real()}, {"smooth", line.integer() != 0}, {"color", line.colour()}};
}

Values autoCrop(OpRecord& line)
{
    return {{"method", 1}, {"position", 0}, {"tolerance", line.integer()}, {"color", line.colour()}};
}

Values autoDeskew(OpRecord& line)
{
    return {{"color", line.colour()}};
}

// Colours

enum DepthMethod { toBinary, toPalette, toGrey, to24Bits, to32Bits };

// The largest of the counts that does not exceed `wish`, or else the first.
int offeredCount(int wish, std::initializer_list<int> counts)
{
    return *(std::upper_bound(counts.begin() + 1, counts.end(), wish) - 1);
}

Values grey(OpRecord& line)
{
    return {{"method", toGrey},
            {"dither", line.integer() ? tvkDitherOrdered : tvkDitherNone},
            {"ncompo", offeredCount(line.integer(), {4, 8, 16, 32, 64, 128, 256})}};
}

Values palette(OpRecord& line)
{
    const int dither = line.integer();
    return {{"method", toPalette},
            {"dither", dither == 2 ? tvkDitherDiffusion
                       : dither    ? tvkDitherOrdered
                                   : tvkDitherNone},
            {"ncompo", offeredCount(line.integer(), {8, 16, 32, 64, 128, 216, 256})}};
}

Values binary(OpRecord& line)
{
    static const QMap<QString, int> dithers = {{"", tvkDitherNone},
                                               {"nodither", tvkDitherNone},
                                               {"floyd", tvkDitherDiffusion},
                                               {"halft45", tvkDitherHalftone45},
                                               {"halft90", tvkDitherHalftone90}};
    return {{"method", toBinary}, {"dither", dithers.value(line.text(), tvkDitherOrdered)}};
}

Values replaceColour(OpRecord& line)
{
    return {{"src_color", line.colour()}, {"dst_color", line.colour()}, {"tolerance", 1}};
}

// Overlays and effects

Values text(OpRecord& line)
{
    return {{"textColor", line.packedColour()},
            {"fillColor", line.packedColour()},
            {"fontName", line.text().left(longestFontName)},
            {"fontSize", std::abs(line.integer())},
            {"isItalic", line.integer() != 0},
            {"isBold", line.integer() != 0},
            {"useFill", line.integer() == 0},
            {"position", line.integer()},
            {"marginX", line.integer()},
            {"marginY", line.integer()},
            {"text", line.text().left(longestText).replace("||", "\n").replace('|', '\n')}};
}

Values watermark(OpRecord& line)
{
    return {{"filename", takePath(line)},      {"opacity", line.integer(100)}, {"position", line.integer()},
            {"no_alpha", line.integer() != 0}, {"delta_x", line.integer()},    {"delta_y", line.integer()}};
}

Values border3D(OpRecord& line)
{
    return {{"size", line.integer()}, {"color", line.colour()}};
}

Values deinterlace(OpRecord& line)
{
    return {{"eliminate", line.text() == "even" ? tvkDeinterlaceOddRows : 0},
            {"new_fields", line.text() == "dup" ? tvkDeinterlaceDuplicate : 0}};
}

// Metadata

Values resolution(OpRecord& line)
{
    return {{"keep", line.integer() != 0}, {"x", line.integer()}, {"y", line.integer()}};
}

// The line has the library's flags.
Values clean(OpRecord& line)
{
    const int kinds = line.integer();
    unsigned flags = 0;
    for (size_t bit = 0; bit < std::size(cleanedKindOfBit); ++bit)
        flags |= unsigned((kinds & cleanedKindOfBit[bit]) != 0) << bit;
    return {{"flags", flags}};
}

Values convertProfile(OpRecord& line)
{
    return {{"input_profile", takePath(line)},
            {"output_profile", takePath(line)},
            {"ignore_embedded", line.integer() != 0},
            {"black_compensation", line.integer() != 0},
            {"rendering", line.integer()}};
}

struct Process {
    const char* name;
    const char* action;  // its name in scripts
    Translate translate = fixed();
    const char* subName = nullptr;  // the first parameter, which tells the rows of one name apart
};

// "clear", "drops", "jpegtrans" and "swap" have no counterpart.
const Process TableOfProcess[] = {
    {"truecolors", "Change_color_depth", fixed({{"method", to24Bits}})},
    {"addalpha", "Change_color_depth", fixed({{"method", to32Bits}, {"alpha", 255}})},
    {"grey", "Change_color_depth", grey},
    {"colors", "Change_color_depth", palette},
    {"binary", "Change_color_depth", binary},

    {"resize", "Resize", resize},
    {"crop", "Crop", integers("value_1 value_2 value_3 value_4", {{"method", 0}})},
    {"canvas", "Canvas_resize", canvas},
    {"dpi", "Set_DPI", resolution},
    {"xflip", "Mirror", fixed({{"method", 1}})},
    {"yflip", "Mirror", fixed({{"method", 0}})},
    {"rotate", "Rotate", rotate},
    {"autocrop", "Automatic_crop", autoCrop},
    {"autodeskew", "Automatic_deskew", autoDeskew},
    {"text", "Text", text},
    {"watermark", "Watermark", watermark},
    {"replace", "Replace_color", replaceColour},
    {"extract", "Extract_channel", integers("channel")},
    {"clean", "Clean_metadata", clean},
    {"icc_convert", "ICC_convert", convertProfile},

    {"autolevels", "Automatic_levels"},
    {"autocontrast", "Automatic_contrast"},
    {"negate", "Negative"},
    {"brightness", "Adjust", integers("brightness")},
    {"contrast", "Adjust", integers("contrast")},
    {"gamma", "Adjust", reals("gamma")},
    {"balance", "Color_balance", integers("red green blue")},
    {"log", "Logarithmic_lut"},
    {"solarize", "Solarize", integers()},
    {"posterize", "Posterize", integers("count")},
    {"normalize", "Normalize"},
    {"equalize", "Equalize"},
    {"conbright", "Conbright", integers()},
    {"gammasat", "Gammasat", reals()},
    {"hls", "HLS", integers("hue lightness saturation")},
    {"sepia", "Sepia", integers()},
    {"levels", "Black_White_Points", integers("black white")},
    {"normex", "Normalize_Ex", reals("black white expansion")},
    {"align", "Align_histogram", reals("black white align")},
    {"shadow", "Shadow-Highlight", integers("shadow highlight")},

    {"edetail", "Enhance_detail"},
    {"efocus", "Enhance_focus"},
    {"eedge", "Enhance_edges", integers()},
    {"frestore", "Focus_restoration"},
    {"edgedetect", "Edge_detect", fixed({{"type", 0}}), "light"},
    {"edgedetect", "Edge_detect", fixed({{"type", 1}}), "medium"},
    {"edgedetect", "Edge_detect", fixed({{"type", 2}}), "heavy"},
    {"emboss", "Emboss"},
    {"embossmore", "Emboss_more"},
    {"average", "Average", integers("size")},
    {"soften", "Soften", integers()},
    {"blur", "Blur", integers()},
    {"gauss", "Gaussian_blur", integers("size")},
    {"maximum", "Maximum", integers("size")},
    {"minimum", "Minimum", integers("size")},
    {"medianb", "Median_box", integers("size")},
    {"medianc", "Median_cross", integers("size")},
    {"sharpen", "Sharpen", integers()},

    {"noise", "Reduce_noise", fixed(), "reduce"},
    {"noise", "Add_noise", reals("value", {{"type", 0}}), "gaussian"},
    {"noise", "Add_noise", reals("value", {{"type", 1}}), "laplacian"},
    {"noise", "Add_noise", reals("value", {{"type", 2}}), "poisson"},
    {"noise", "Add_noise", reals("value", {{"type", 3}}), "uniform"},

    {"border3d", "Border_3D", border3D},
    {"mosaic", "Mosaic", integers()},
    {"slice", "Slice"},
    {"tile", "Tile", integers()},
    {"shear", "Shear"},
    {"oil", "Oil_painting", integers()},
    {"swirl", "Swirl", integers()},
    {"spread", "Spread", integers()},
    {"lens", "Lens", integers()},
    {"waves", "Waves", reals("value1 value2 value3")},
    {"deinter", "De-interlace", deinterlace},
};

bool appendAction(OpRecord& line, NamedParams& actions)
{
    const Process* const row =
        std::find_if(TableOfProcess, std::end(TableOfProcess), [&](const Process& row) {
            return line.name() == row.name &&
                   (!row.subName || line.peek().isEmpty() || line.peek() == row.subName);
        });
    if (row == std::end(TableOfProcess))
        return false;
    if (row->subName)
        line.text();
    ParamList params;
    for (const auto& [key, value] : row->translate(line)) {
        if (!value.isValid())
            return false;
        params[key.constData()] = value;
    }
    actions.append({row->action, params});
    return true;
}

}  // namespace

std::optional<Script> importLegacyScript(const QString& path)
{
    Script script;
    script.name = QFileInfo(path).completeBaseName();
    script.isLegacy = true;
    for (OpRecord& line : OpLoad(path)) {
        if (!appendAction(line, script.actions))
            script.skippedLines.insert(line.lineNumber(), line.name());
    }
    return script.actions.isEmpty() ? std::nullopt : std::optional(script);
}
