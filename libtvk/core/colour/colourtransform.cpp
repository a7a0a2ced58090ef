/*
 * Turns pairs of ICC profiles into ready transforms and applies them to pixels.
 * ColourTransform::between searches a short list of recent results under a lock, and on a miss
 * lets build choose a way by the source's colour model: a table of 256 greys, a matrix or a Little
 * CMS engine for RGB, or an engine alone for CMYK. Callers get a const object, and the convert
 * methods only read what build has set up. Each of them relies on the state of its own model, so
 * the wrong one finds that state empty.
 */
#include "libtvk/core/colour/colourtransform.h"

#include <lcms2.h>

#include <algorithm>
#include <list>
#include <mutex>
#include <tuple>
#include <vector>

namespace {

typedef std::shared_ptr<void> Handle;
typedef std::vector<unsigned char> Levels;

const int tolerance = 2;  // levels: the sRGB profiles of different makers are that far apart
const size_t mostRemembered = 16;

Handle openProfile(std::string_view bytes)
{
    const cmsHPROFILE profile = cmsOpenProfileFromMem(bytes.data(), cmsUInt32Number(bytes.size()));
    // A shared_ptr made from a null pointer and a deleter would still call the deleter, so a
    // failure returns an empty Handle instead.
    return profile ? Handle(profile, cmsCloseProfile) : nullptr;
}

Handle createEngine(cmsHPROFILE from, cmsUInt32Number input, cmsHPROFILE to, cmsUInt32Number output,
                    const Rendering& rendering, cmsUInt32Number flags = 0)
{
    flags |= rendering.blackPoint ? cmsFLAGS_BLACKPOINTCOMPENSATION : 0;
    const cmsHTRANSFORM engine =
        cmsCreateTransform(from, input, to, output, cmsUInt32Number(rendering.intent), flags);
    return engine ? Handle(engine, cmsDeleteTransform) : nullptr;
}

// Of profiles for grey, RGB and CMYK.
bool isWhiteLight(cmsHPROFILE profile, IccModel model)
{
    const cmsUInt32Number layout = model == IccModel::Cmyk   ? TYPE_CMYK_8
                                   : model == IccModel::Grey ? TYPE_GRAY_8
                                                             : TYPE_RGB_8;
    // Relative colorimetric without black point compensation: the caller's rendering has no
    // influence on this test.
    const Rendering plain = {1, false};
    const Handle lab(cmsCreateLab4Profile(nullptr), cmsCloseProfile);
    const Handle engine = createEngine(profile, layout, lab.get(), TYPE_Lab_DBL, plain, cmsFLAGS_NOOPTIMIZE);
    // Full light is 255 in each channel, and grey reads just the first byte. For CMYK, white is
    // the absence of ink, hence the zeros.
    const unsigned char light[3] = {255, 255, 255}, noInk[4] = {};
    if (!engine)
        return true;  // nothing can be said of it
    const double middle = 50;
    cmsCIELab colour;
    cmsDoTransform(engine.get(), model == IccModel::Cmyk ? noInk : light, &colour, 1);
    // L runs from 0 for black to 100 for white, so a white below the middle means that the profile
    // is upside down or has no light at all.
    return colour.L > middle;
}

// All greys, and a grid through the colours.
Levels probeColours()
{
    Levels colours;
    for (int level = 0; level < 256; ++level)
        colours.insert(colours.end(), 3, (unsigned char)level);
    // Steps of 51 give the six levels 0, 51, 102, 153, 204 and 255, so 216 colours follow the 256
    // greys: 472 in all.
    for (int red = 0; red < 256; red += 51)
        for (int green = 0; green < 256; green += 51)
            for (int blue = 0; blue < 256; blue += 51)
                for (const int level : {red, green, blue})
                    colours.push_back((unsigned char)level);
    return colours;
}

// Both lists must have the same length, because only the end of the first one is checked.
bool areClose(const Levels& these, const Levels& those)
{
    return std::equal(these.begin(), these.end(), those.begin(),
                      [](int a, int b) { return std::abs(a - b) <= tolerance; });
}

struct Remembered {
    // Owned copies, as the entry outlives the views that the caller passed in.
    std::string from, to;
    Rendering rendering;
    std::shared_ptr<const ColourTransform> transform;  // failures are cached too

    bool isFor(std::string_view input, std::string_view output, const Rendering& wanted) const
    {
        // The small members stand first, so the long profiles are compared only when the rendering
        // is equal.
        return std::tie(rendering.intent, rendering.blackPoint, rendering.invertedInks, from, to) ==
               std::tie(wanted.intent, wanted.blackPoint, wanted.invertedInks, input, output);
    }
};

}  // namespace

std::shared_ptr<const ColourTransform> ColourTransform::between(std::string_view from, std::string_view to,
                                                                const Rendering& rendering)
{
    static std::mutex mutex;
    static std::list<Remembered> remembered;  // most recently used first
    // Held while a transform is built: the other threads of a run usually need the same one.
    const std::lock_guard<std::mutex> lock(mutex);
    const auto known = std::find_if(remembered.begin(), remembered.end(), [&](const Remembered& entry) {
        return entry.isFor(from, to, rendering);
    });
    if (known != remembered.end()) {
        // Moves the entry to the front without copying it, and `known` stays valid for the next
        // line.
        remembered.splice(remembered.begin(), remembered, known);
        return known->transform;
    }
    auto transform = std::make_shared<ColourTransform>();
    if (!transform->build(from, to, rendering))
        transform.reset();
    // A failed build is stored as null, so a damaged profile costs the work once and not for each
    // picture.
    remembered.push_front({std::string(from), std::string(to), rendering, transform});
    // The entry used longest ago goes. Whoever still holds its transform keeps it alive through
    // the shared pointer.
    if (remembered.size() > mostRemembered)
        remembered.pop_back();
    return transform;
}

bool isSenselessProfile(std::string_view profile)
{
    const IccModel model = iccModelOf(profile);
    // Asked for each picture. A transform is remembered, and none begins with such a profile.
    if (model == IccModel::Other || ColourTransform::between(profile, srgbProfile()))
        return false;
    // No transform came about, and the reason matters: a profile that cannot even be opened is not
    // called senseless, only one that opens and shows white as dark.
    const Handle opened = openProfile(profile);
    return opened && !isWhiteLight(opened.get(), model);
}

bool ColourTransform::build(std::string_view from, std::string_view to, const Rendering& rendering)
{
    const Handle input = openProfile(from), output = openProfile(to);
    if (!input || !output || !isWhiteLight(input.get(), iccModelOf(from)))
        return false;
    // Little CMS rejects a profile that does not match the given pixel format.
    switch (iccModelOf(from)) {
        case IccModel::Grey:
            return buildForGrey(input.get(), output.get(), rendering);
        case IccModel::Rgb:
            return buildForRgb(input.get(), output.get(), rendering);
        case IccModel::Cmyk:
            // m_changesNothing stays false on this path, since four inks turn into three colours
            // in any case.
            m_engine = createEngine(input.get(), rendering.invertedInks ? TYPE_CMYK_8_REV : TYPE_CMYK_8,
                                    output.get(), TYPE_RGB_8, rendering);
            return bool(m_engine);
        default:
            return false;
    }
}

bool ColourTransform::buildForGrey(void* from, void* to, const Rendering& rendering)
{
    // Grey output fills one byte per level, which is then copied to the other two, so that
    // convertGrey can return three equal values.
    const bool staysGrey = cmsGetColorSpace(to) == cmsSigGrayData;
    const Handle exact = createEngine(from, TYPE_GRAY_8, to, staysGrey ? TYPE_GRAY_8 : TYPE_RGB_8, rendering,
                                      cmsFLAGS_NOOPTIMIZE);
    if (!exact)
        return false;
    m_changesNothing = true;
    for (int level = 0; level < 256; ++level) {
        const unsigned char grey = (unsigned char)level;
        std::array<unsigned char, 3>& colour = m_greys[level];
        cmsDoTransform(exact.get(), &grey, colour.data(), 1);
        if (staysGrey)
            colour[2] = colour[1] = colour[0];
        // One level that is too far off settles it for good: 128 becoming 131 differs by 3 and
        // clears the flag. The green value is the one compared.
        m_changesNothing &= std::abs(colour[1] - level) <= tolerance;
    }
    return true;
}

bool ColourTransform::buildForRgb(void* from, void* to, const Rendering& rendering)
{
    const Handle exact = createEngine(from, TYPE_RGB_8, to, TYPE_RGB_8, rendering, cmsFLAGS_NOOPTIMIZE);
    if (!exact)
        return false;
    Levels probes = probeColours(), expected(probes.size());
    const int count = int(probes.size() / 3);
    cmsDoTransform(exact.get(), probes.data(), expected.data(), cmsUInt32Number(count));
    // Must come before the matrix is tried, because that converts `probes` in place and the
    // original colours are lost.
    m_changesNothing = areClose(probes, expected);

    // The fast matrix transform is used only if it gives the same colours as Little CMS.
    m_matrix = MatrixTransform::create(from, to);
    if (m_matrix)
        m_matrix->convert(probes.data(), count, {});
    if (m_matrix && areClose(probes, expected))
        return true;
    // convertRgb prefers the matrix whenever it is set, so a rejected one has to go before the
    // engine can be used.
    m_matrix.reset();
    // Without the flag that forbids optimising, Little CMS may choose a faster route. The exact
    // engine above served for the comparison only.
    m_engine = createEngine(from, TYPE_RGB_8, to, TYPE_RGB_8, rendering);
    return bool(m_engine);
}

void ColourTransform::convertRgb(unsigned char* row, int pixels, const RgbLayout& layout) const
{
    if (m_matrix)
        return m_matrix->convert(row, pixels, layout);
    // Pixels go through a packed buffer in pieces, so any stride and order of channels works with
    // one engine, and other bytes of a pixel, such as alpha, stay as they are. A row of 1200
    // pixels is done as 512, 512 and 176. The buffer is on the stack, so threads can share the
    // object.
    const int piece = 512;
    const ptrdiff_t places[3] = {layout.red, layout.green, layout.blue};
    unsigned char rgb[piece * 3];
    for (; pixels > 0; pixels -= piece, row += piece * layout.step) {
        const int count = std::min(pixels, piece);
        for (int x = 0; x < count; ++x)
            for (int c = 0; c < 3; ++c)
                rgb[3 * x + c] = row[x * layout.step + places[c]];
        cmsDoTransform(m_engine.get(), rgb, rgb, cmsUInt32Number(count));
        for (int x = 0; x < count; ++x)
            for (int c = 0; c < 3; ++c)
                row[x * layout.step + places[c]] = rgb[3 * x + c];
    }
}

void ColourTransform::convertCmyk(const unsigned char* cmyk, unsigned char* rgb, int pixels) const
{
    // Reads four bytes and writes three for each pixel.
    cmsDoTransform(m_engine.get(), cmyk, rgb, cmsUInt32Number(pixels));
}
