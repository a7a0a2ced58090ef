// Sharpens pictures by their difference to a blurred copy.
#include "app/convert/actions/processbase.h"
#include "app/convert/actions/processrect.h"
#include "libtvk/api/filter.h"

QWidget* createUnsharpPanel();

namespace {

class ProcessConvertUnsharp : public ProcessBase {
public:
    ProcessConvertUnsharp() : ProcessBase(Filter, QT_TRANSLATE_NOOP("Convert", "Unsharp Mask")) {}

    QWidget* createPanel() const override { return createUnsharpPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // Radius is a whole number, while amount and threshold are real. A result of 0 means
        // success, hence the negation.
        return !tvkUnsharpMask(bitmap, nullptr, ProcessRect(params).data(), params["radius"].toInt(),
                               params["amount"].toDouble(), params["threshold"].toDouble());
    }

    // Writes the values in the order in which process passes them: radius 5, amount 0.5 and
    // threshold 0 give "-unsharp 5 0.5 0". The decimal separator is a point in every locale, and
    // real numbers keep at most six significant digits.
    QByteArray commandLine(const ParamList& params) const override
    {
        return "-unsharp " + QByteArray::number(params["radius"].toInt()) + ' ' +
               QByteArray::number(params["amount"].toDouble()) + ' ' +
               QByteArray::number(params["threshold"].toDouble());
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createUnsharp()
{
    return std::make_unique<ProcessConvertUnsharp>();
}
