// Overlays pictures with a watermark from a file.
#include <QCoreApplication>
#include <QDir>
#include <algorithm>

#include "app/convert/actions/image/position.h"
#include "app/convert/actions/picturecache.h"
#include "app/convert/actions/processbase.h"
#include "app/convert/actions/shellword.h"
#include "libtvk/api/compose.h"
#include "libtvk/api/geometry.h"
#include "libtvk/api/pixeltype.h"
#include "libtvk/api/profile.h"
#include "libtvk/core/bitmap/ownedbitmap.h"

// Loads the watermark through the picture cache, brings it to the size that neededSize() works
// out, and blends it into the picture. Other sizes are made by withSize(), which caches them as
// well, so that a batch of equally large pictures scales the mark once. If the colour spaces
// differ, a private copy is converted and the cached mark stays as it was. A single mark is laid
// at its position, a repeated one row by row from the top.
QWidget* createWatermarkPanel();

namespace {

// The numbers are stored in the "size" parameter. Any number without a case in neededSize() means
// the mark's own size.
enum Size { ownSize = 0, repeated, stretched, percentage };

// A repeated watermark becomes one row of tiles, so that a tiny one does not take millions of steps.
QSize neededSize(const QSize& mark, const QSize& picture, const ParamList& params)
{
    switch (params["size"].toInt()) {
        case repeated:
            return {picture.width(), mark.height()};
        case stretched:
            return picture;
        case percentage: {
            const double share = std::clamp(params["perc"].toInt(), 1, 100) / 100.;
            // A mark of 200 x 100 in a picture of 1000 x 800 could grow 5 times in width and 8
            // times in height. The smaller factor counts, so 50 percent gives 2.5 and a mark of
            // 500 x 250. The casts prevent a division in whole numbers.
            const double scale = share * std::min(double(picture.width()) / mark.width(),
                                                  double(picture.height()) / mark.height());
            // A long, thin mark could otherwise round to a height of 0.
            return (mark * scale).expandedTo({1, 1});
        }
        default:
            return mark;
    }
}

Bitmap withSize(const QString& path, const QSize& size, bool repeats)
{
    // Tells the versions of one file apart. The last part is needed because a tiled and a
    // stretched mark can have the same size.
    const QString name = QString("watermark %1 %2 %3").arg(size.width()).arg(size.height()).arg(repeats);
    return cachedPicture(path, name, [&](const Bitmap& original) {
        OwnedBitmap mark;
        const int mirror = false;
        // Works on a copy, as the original belongs to the cache. True colour comes before scaling,
        // since palette indexes cannot be averaged. The first step that fails ends the chain.
        if (tvkCopy(original.bitmap(), &mark, nullptr) || tvkMakeTrueColour(&mark) ||
            (repeats ? tvkImageTiling(&mark, nullptr, size.width(), size.height(), mirror)
                     : tvkResize(&mark, nullptr, size.width(), size.height(), tvkFilterLanczos)))
            return Bitmap();
        // release() takes the pixels out of the local object before that goes out of scope; the
        // returned Bitmap carries on with them.
        const TVK_BITMAP record = mark.release();
        return Bitmap(&record);
    });
}

class ProcessConvertWatermark : public ProcessBase {
public:
    ProcessConvertWatermark()
        : ProcessBase({Image, ContentStays}, QT_TRANSLATE_NOOP("Convert", "Watermark"),
                      "cmd_addWatermark.svg")
    {
    }

    QWidget* createPanel() const override { return createWatermarkPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext& context) const override
    {
        const QString path = params["filename"].toString();
        if (path.isEmpty())
            return context.fail(QCoreApplication::translate("Convert", "No watermark is chosen"));
        Bitmap mark = cachedPicture(path, context.stop);
        if (mark.isNull())
            return context.fail(
                QCoreApplication::translate("Convert", "The watermark \"%1\" could not be read").arg(path));
        const QSize picture(bitmap->Width, bitmap->Height), size = neededSize(mark.size(), picture, params);
        const bool repeats = params["size"].toInt() == repeated, usesAlpha = !params["no_alpha"].toBool();
        // A repeated mark that is already as wide as the picture needs no tiling and is used
        // directly.
        if (size != mark.size())
            mark = withSize(path, size, repeats);
        // The first load was tested above, so a null mark here means that withSize() failed.
        if (mark.isNull() ||
            (usesAlpha ? tvkMakeTrueColour(bitmap) : tvkConvert(bitmap, nullptr, tvkToRgb, tvkDitherNone)))
            return false;
        // A logo keeps its colours in photographs of another colour space.
        OwnedBitmap own;
        const bool isSameSpace = tvkIsSrgb(bitmap) && tvkIsSrgb(mark.bitmap());
        if (!isSameSpace && (tvkCopy(mark.bitmap(), &own, nullptr) || tvkMakeTrueColour(&own) ||
                             tvkConvertToProfile(&own, nullptr, bitmap->Metadata)))
            return false;
        // own.Data is set only if a converted copy was made.
        TVK_BITMAP* const layer = own.Data ? &own : mark.bitmap();

        // 50 percent becomes 127 of 255.
        const int opacity = std::clamp(params["opacity"].toInt(), 0, 100) * 255 / 100;
        const auto layAt = [&](const QPoint& place) {
            return !tvkBitblt(layer, nullptr, bitmap, place.x(), place.y(), opacity, usesAlpha);
        };
        if (!repeats)
            return layAt(positionIn(picture, size, params["position"].toInt()) +
                         QPoint(params["delta_x"].toInt(), params["delta_y"].toInt()));
        // In a picture 1000 high, rows of 300 start at 0, 300, 600 and 900, and the last one
        // reaches past the bottom.
        for (int y = 0; y < picture.height(); y += size.height())
            if (!layAt({0, y}))
                return false;
        return true;
    }

    // The command line has no options for tiling, stretching, the offset and the use of alpha.
    QByteArray commandLine(const ParamList& params) const override
    {
        QByteArray text = "-wmopacity " + QByteArray::number(params["opacity"].toInt()) + " -wmflag " +
                          positionName(params["position"].toInt());
        // perc has a meaning only in this mode, so it is left out in the others.
        if (params["size"].toInt() == percentage)
            text += " -wmsize " + QByteArray::number(params["perc"].toInt());
        return text + " -wmfile " + shellWord(QDir::toNativeSeparators(params["filename"].toString()));
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createWatermark()
{
    return std::make_unique<ProcessConvertWatermark>();
}
