// Recolours pictures by a colour look-up table, which is a picture file.
#include <QCoreApplication>

#include "app/convert/actions/picturecache.h"
#include "app/convert/actions/processbase.h"
#include "libtvk/api/look.h"
#include "libtvk/api/pixeltype.h"

QWidget* createFilmPanel();

namespace {

class ProcessConvertFilm : public ProcessBase {
public:
    ProcessConvertFilm() : ProcessBase(Misc, QT_TRANSLATE_NOOP("Convert", "Film Simulation")) {}

    QWidget* createPanel() const override { return createFilmPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext& context) const override
    {
        const QString path = params["clut"].toString();
        if (path.isEmpty())
            return context.fail(QCoreApplication::translate("Convert", "No film is chosen"));
        const Bitmap table = cachedPicture(path);
        if (table.isNull())
            return context.fail(
                QCoreApplication::translate("Convert", "The color table could not be read: %1").arg(path));
        if (table.size() != QSize(tvkClutSide, tvkClutSide))
            return context.fail(
                QCoreApplication::translate("Convert", "The color table is not 512 x 512 pixels: %1")
                    .arg(path));
        const double intensity = params["intensity"].toDouble();
        if (!(intensity >= 0))
            return context.failBelowRange();
        const tvkClutLayout layout = path.contains("lookup_") ? tvkClutTiles : tvkClutHald;
        return !tvkMakeTrueColour(bitmap) &&
               !tvkApplyClut(bitmap, nullptr, table.bitmap(), layout, int(qMin(intensity, 100.0)));
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createFilm()
{
    return std::make_unique<ProcessConvertFilm>();
}
