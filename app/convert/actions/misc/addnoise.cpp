// Adds grain to pictures.
#include "app/convert/actions/processbase.h"
#include "app/convert/actions/processrect.h"
#include "libtvk/api/effect.h"

QWidget* createNoisePanel();

namespace {

// Indexed by the panel's entry.
const struct {
    // The type is taken from the first operation, so a new kind needs a function with exactly the
    // same signature.
    decltype(&tvkAddGaussianNoise) operation;
    const char* name;  // on command lines
} kinds[] = {{tvkAddGaussianNoise, "gaussian"},
             {tvkAddLaplacianNoise, "laplacian"},
             {tvkAddPoissonNoise, "poisson"},
             {tvkAddUniformNoise, "uniform"}};

// Picks the kind for both process() and commandLine(), so the two agree. The conversion to size_t
// turns negative numbers into huge ones, and one comparison then catches both ends: 2 is poisson,
// while -1 and 4 fall back to gaussian.
const auto& kindOf(const ParamList& params)
{
    const size_t choice = size_t(params["type"].toInt());
    return kinds[choice < std::size(kinds) ? choice : 0];
}

class ProcessConvertAddNoise : public ProcessBase {
public:
    ProcessConvertAddNoise() : ProcessBase({Misc, ContentStays}, QT_TRANSLATE_NOOP("Convert", "Add noise")) {}

    QWidget* createPanel() const override { return createNoisePanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        // The temporary ProcessRect lives until the whole expression ends, so its data stays valid
        // during the call.
        return !kindOf(params).operation(bitmap, nullptr, ProcessRect(params).data(),
                                         params["value"].toDouble());
    }

    QByteArray commandLine(const ParamList& params) const override
    {
        // Starting with a QByteArray makes each + join texts; two plain literals could not be
        // added.
        return QByteArray("-noise ") + kindOf(params).name + ' ' +
               QByteArray::number(params["value"].toDouble());
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createAddNoise()
{
    return std::make_unique<ProcessConvertAddNoise>();
}
