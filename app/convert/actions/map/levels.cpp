// Input range, gamma and output range: for all channels, and then for each.
#include "app/convert/actions/map/channeltables.h"
#include "app/convert/actions/map/levelparams.h"
#include "app/convert/actions/processbase.h"

QWidget* createLevelsPanel();

namespace {

class ProcessConvertLevels : public ProcessBase {
public:
    ProcessConvertLevels() : ProcessBase(Map, QT_TRANSLATE_NOOP("Convert", "Levels"), "cmd_levels.svg") {}

    QWidget* createPanel() const override { return createLevelsPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext&) const override
    {
        const LevelSets sets = readLevels(params);
        ChannelTables tables;
        for (size_t level = 0; level < 256; ++level) {
            // The curve for all channels runs first and its result is the input of the channel's
            // own curve; the other order would give different tones. If sets[0] turns 200 into
            // 180, the red entry tables[200] holds sets[1].map(180). Green starts at entry 256 and
            // blue at 512.
            const int common = sets[0].map(int(level));
            for (size_t channel = 0; channel < 3; ++channel)
                tables[256 * channel + level] = uint8_t(sets[channel + 1].map(common));
        }
        return applyChannelTables(bitmap, tables);
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createLevels()
{
    return std::make_unique<ProcessConvertLevels>();
}
