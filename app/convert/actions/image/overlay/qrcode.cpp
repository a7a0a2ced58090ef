// Stamps a QR code on pictures.
#include <QCoreApplication>
#include <qrcodegen/qrcodegen.hpp>

#include "app/convert/actions/image/overlay/picturetext.h"
#include "app/convert/actions/image/position.h"
#include "app/convert/actions/overlay.h"
#include "app/convert/actions/processbase.h"

QWidget* createQrCodePanel();

namespace {

using qrcodegen::QrCode;

const int mostPixels = 99;  // of a module, and of the white border

bool stamp(const QrCode& code, TVK_BITMAP* bitmap, const ParamList& params)
{
    const int scale = params["scale"].toInt(), border = params["border"].toInt();
    // Parameters can hold any number, so they are checked before the arithmetic. The largest QR
    // code has 177 modules a side, which limits the side below to 99 * 177 + 2 * 99 = 17721
    // pixels.
    if (scale < 1 || scale > mostPixels || border < 0 || border > mostPixels)
        return false;
    // The smallest code has 21 modules: with a scale of 4 and a border of 8, the side is 4 * 21 +
    // 16 = 100 pixels.
    const int side = scale * code.getSize() + 2 * border;
    // The margins are added after the placement, so positive ones move the code right and down
    // from whichever position was chosen.
    const QPoint corner = positionIn(rectOf(*bitmap).size(), {side, side}, params["position"].toInt()) +
                          QPoint(params["marginX"].toInt(), params["marginY"].toInt());
    return paintOver(bitmap, QRect(corner, QSize(side, side)), [&](QPainter& painter, const QRect& tile) {
        // The white ground must be filled before the translation, since the tile is given in the
        // coordinates that apply without it. After that, module 0, 0 starts inside the border.
        painter.fillRect(tile, Qt::white);
        painter.translate(corner + QPoint(border, border));
        for (int y = 0; y < code.getSize(); ++y)
            for (int x = 0; x < code.getSize(); ++x)
                if (code.getModule(x, y))
                    painter.fillRect(x * scale, y * scale, scale, scale, Qt::black);
    });
}

class ProcessConvertQRcode : public ProcessBase {
public:
    ProcessConvertQRcode() : ProcessBase({Image, ContentStays}, QT_TRANSLATE_NOOP("Convert", "QR Code")) {}

    QWidget* createPanel() const override { return createQrCodePanel(); }

    bool process(const QString& source, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext& context) const override
    {
        // Kept in a variable because encodeText gets a bare pointer into it. The text is passed as
        // UTF-8 and ends at the first null character.
        const QByteArray text = pictureText(params["text"].toString(), source, bitmap, context).toUtf8();
        try {
            // encodeText picks a code large enough for the text, and throws if even the largest
            // cannot hold it at this level of error correction. Longer texts thus give more
            // modules and a larger stamp.
            return stamp(QrCode::encodeText(text.constData(), QrCode::Ecc::MEDIUM), bitmap, params);
        } catch (const qrcodegen::data_too_long&) {
            return context.fail(QCoreApplication::translate("Convert", "The text is too long for a QR code"));
        }
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createQrCode()
{
    return std::make_unique<ProcessConvertQRcode>();
}
