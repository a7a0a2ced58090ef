// Keeps a rectangle of each picture.
#include "app/convert/actions/processbase.h"
#include "libtvk/api/geometry.h"

QWidget* createCropPanel();

namespace {

class ProcessConvertCrop : public ProcessBase {
public:
    ProcessConvertCrop() : ProcessBase(Image, QT_TRANSLATE_NOOP("Convert", "Crop"), "cmd_crop.svg") {}

    QWidget* createPanel() const override { return createCropPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // The meaning of the four values depends on the method: a rectangle as tvkCrop takes it,
        // or the margins at the top, bottom, left and right.
        const int values[4] = {params["value_1"].toInt(), params["value_2"].toInt(),
                               params["value_3"].toInt(), params["value_4"].toInt()};
        if (isRectangle(params))
            return !tvkCrop(bitmap, nullptr, values);
        const auto [top, bottom, left, right] = values;
        // Turns the margins into left, top, width and height. For a picture of 100 x 80, margins
        // of 5, 10, 20 and 30 give {20, 5, 50, 65}. The result depends on the size of each
        // picture, unlike a fixed rectangle.
        const int rect[4] = {left, top, bitmap->Width - right - left, bitmap->Height - bottom - top};
        return !tvkCrop(bitmap, nullptr, rect);
    }

    // The command line has no options for margins.
    QByteArray commandLine(const ParamList& params) const override
    {
        if (!isRectangle(params))
            return {};
        QByteArray text = "-crop";
        // Keeps the order in which process hands the values to tvkCrop, each with a space in
        // front.
        for (const char* const key : {"value_1", "value_2", "value_3", "value_4"})
            text += ' ' + QByteArray::number(params[key].toInt());
        return text;
    }

private:
    // Decides for both process and commandLine how the values are read, so the two can't disagree.
    static bool isRectangle(const ParamList& params) { return params["method"].toInt() == 0; }
};

}  // namespace

std::unique_ptr<ProcessBase> createCrop()
{
    return std::make_unique<ProcessConvertCrop>();
}
