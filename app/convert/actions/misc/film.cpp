// Recolours pictures by a colour look-up table, which is a picture file.
#include <QCoreApplication>
#include <utility>

#include "app/convert/actions/picturecache.h"
#include "app/convert/actions/processbase.h"
#include "app/core/bridge/bitmapprocess.h"
#include "libtvk/api/look.h"
#include "libtvk/api/pixeltype.h"

QWidget* createFilmPanel();

namespace {

// Works without state of its own beyond the three settings below, which the caller fills in before
// apply. A null result means that the look-up failed, and the source is left as it was.
class BitmapProcessClut : public BitmapProcessBase {
public:
    // The rectangle counts only without a table.
    Bitmap apply(const Bitmap& source, const QRect& rect) const override
    {
        if (lut.isNull())
            return rect.isEmpty() ? source.copy() : source.copy(rect);
        const tvkClutLayout layout = haldLayout ? tvkClutHald : tvkClutTiles;
        TVK_BITMAP result = {};
        // Library calls return zero for success, so the nonzero branch yields the null Bitmap that
        // recolour tests for.
        return tvkApplyClut(source.bitmap(), &result, lut.bitmap(), layout, intensity) ? Bitmap()
                                                                                       : Bitmap(&result);
    }

    int intensity = 100;  // percent
    Bitmap lut;
    bool haldLayout = true;
};

// The picture is lent to the processor, so that neither it nor the result is copied.
bool recolour(TVK_BITMAP* picture, const BitmapProcessClut& clut)
{
    // Emptying the caller's record first keeps the pixels from having two owners while `source`
    // holds them.
    const TVK_BITMAP record = std::exchange(*picture, {});
    const Bitmap source(&record), result = clut.apply(source, {});
    // After success the picture gets the result's record and `result` keeps the empty one. After a
    // failure the source's own record goes back, so the picture is never left empty.
    std::swap(*picture, *(result.isNull() ? source : result).bitmap());
    return !result.isNull();
}

class ProcessConvertFilm : public ProcessBase {
public:
    ProcessConvertFilm() : ProcessBase({Misc, ContentStays}, QT_TRANSLATE_NOOP("Convert", "Film Simulation"))
    {
    }

    QWidget* createPanel() const override { return createFilmPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext& context) const override
    {
        const QString path = params["clut"].toString();
        if (path.isEmpty())
            return context.fail(QCoreApplication::translate("Convert", "No film is chosen"));
        // The table is shared with other threads through the cache and is only read here. Null
        // also comes back when the run was stopped during the wait.
        const Bitmap table = cachedPicture(path, context.stop);
        if (table.isNull())
            return context.fail(
                QCoreApplication::translate("Convert", "The color table could not be read: %1").arg(path));
        if (table.size() != QSize(tvkClutSide, tvkClutSide))
            return context.fail(
                QCoreApplication::translate("Convert", "The color table is not 512 x 512 pixels: %1")
                    .arg(path));
        const double intensity = params["intensity"].toDouble();
        // Written as a negation so that NaN fails too: any comparison with NaN is false, so
        // `intensity < 0` would let it through to the int conversion below.
        if (!(intensity >= 0))
            return context.failBelowRange();
        BitmapProcessClut clut;
        // Values above the range are cut without a message: 250 becomes 100, and 62.9 becomes 62.
        clut.intensity = int(qMin(intensity, 100.0));
        clut.lut = table;
        // The layout is told from the path alone, not from the pixels. The test is case-sensitive
        // and covers folder names too.
        clut.haldLayout = !path.contains("lookup_");
        return !tvkMakeTrueColour(bitmap) && recolour(bitmap, clut);
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createFilm()
{
    return std::make_unique<ProcessConvertFilm>();
}
