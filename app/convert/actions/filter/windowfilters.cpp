// The filters whose only value is the size of their window.
#include "app/convert/actions/genericactions.h"
#include "app/convert/actions/processrect.h"
#include "libtvk/api/filter.h"

QWidget* createFilterPanel();

namespace {

// One row per action: its name, its option on command lines and the operation that does the work.
struct WindowFilter {
    const char *name, *token;
    ActionRows::WithValue operation;
};

// The actions keep references to these rows, so the table must stay in static storage.
// QT_TRANSLATE_NOOP only marks a name for translation and leaves the text as it is.
const WindowFilter filters[] = {
    {QT_TRANSLATE_NOOP("Convert", "Average"), "-average", tvkAverage},
    {QT_TRANSLATE_NOOP("Convert", "Gaussian blur"), "-gauss", tvkBlurGaussian},
    {QT_TRANSLATE_NOOP("Convert", "Maximum"), "-maximum", tvkMaximum},
    {QT_TRANSLATE_NOOP("Convert", "Minimum"), "-minimum", tvkMinimum},
    {QT_TRANSLATE_NOOP("Convert", "Median box"), "-medianb", tvkMedianBox},
    {QT_TRANSLATE_NOOP("Convert", "Median cross"), "-medianc", tvkMedianCross},
};

class ProcessConvertFilter : public ProcessBase {
public:
    explicit ProcessConvertFilter(const WindowFilter& filter)
        : ProcessBase(Filter, filter.name), m_filter(filter)
    {
    }

    QWidget* createPanel() const override { return createFilterPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // The same "size" goes to the operation and to the command line; size 5 with the median
        // box is exported as "-medianb 5".
        return !m_filter.operation(bitmap, nullptr, ProcessRect(params).data(), params["size"].toInt());
    }

    QByteArray commandLine(const ParamList& params) const override
    {
        return QByteArray(m_filter.token) + ' ' + QByteArray::number(params["size"].toInt());
    }

private:
    // Refers to a row of the table and owns nothing, so the row must outlive the action.
    const WindowFilter& m_filter;
};

}  // namespace

void addWindowFilters(ActionRegistry& actions)
{
    // The loop variable has to be a reference: the action would otherwise refer to a copy that is
    // gone after each pass.
    for (const WindowFilter& filter : filters)
        actions.push_back(std::make_unique<ProcessConvertFilter>(filter));
}
