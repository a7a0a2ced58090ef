// Shows the edges of pictures on grey.
#include "app/convert/actions/processbase.h"
#include "app/convert/actions/processrect.h"
#include "libtvk/api/filter.h"

QWidget* createEdgePanel();

namespace {

// Indexed by the panel's entry.
const struct {
    // Takes its type from the light operation, so an added entry needs a function of exactly that
    // signature.
    decltype(&tvkEdgeDetectLight) operation;
    const char* name;  // on command lines
} strengths[] = {
    {tvkEdgeDetectLight, "light"}, {tvkEdgeDetectMedium, "medium"}, {tvkEdgeDetectHeavy, "heavy"}};

const auto& strengthOf(const ParamList& params)
{
    // A negative entry becomes a huge size_t, so the single comparison below catches it as well: 1
    // gives medium, while -1 and 3 both fall back to light.
    const size_t choice = size_t(params["type"].toInt());
    return strengths[choice < std::size(strengths) ? choice : 0];
}

class ProcessConvertEdgeDetect : public ProcessBase {
public:
    ProcessConvertEdgeDetect() : ProcessBase(Filter, QT_TRANSLATE_NOOP("Convert", "Edge detect")) {}

    QWidget* createPanel() const override { return createEdgePanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // The operation returns 0 on success, hence the negation.
        return !strengthOf(params).operation(bitmap, nullptr, ProcessRect(params).data());
    }

    QByteArray commandLine(const ParamList& params) const override
    {
        // Uses the same lookup as process, fallback included, so the exported strength is the one
        // applied: type 2 gives "-edgedetect heavy".
        return QByteArray("-edgedetect ") + strengthOf(params).name;
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createEdgeDetect()
{
    return std::make_unique<ProcessConvertEdgeDetect>();
}
