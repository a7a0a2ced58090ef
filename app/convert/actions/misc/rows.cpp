// The effects that only call an operation.
#include "app/convert/actions/genericactions.h"
#include "libtvk/api/distort.h"

void addMiscRows(ActionRegistry& actions)
{
    // Each row gives a name, the option for the shell command, the operation and, for most, the
    // range of its value. The name also serves scripts, as scriptName derives from it, so renaming
    // a row breaks scripts that use it.
    ActionRows rows(actions, ProcessBase::Misc);
    rows.add(QT_TRANSLATE_NOOP("Convert", "Band"), "-band", tvkExplodeBand, {0, 100});
    rows.add(QT_TRANSLATE_NOOP("Convert", "Lens"), "-lens", tvkLens, {0, 100});
    rows.add(QT_TRANSLATE_NOOP("Convert", "Mosaic"), "-mosaic", tvkMosaic, {1, 64});
    rows.add(QT_TRANSLATE_NOOP("Convert", "Oil painting"), "-oil", tvkOil, {0, 16});
    // The option is empty because this variant has no counterpart on the command line.
    rows.add(QT_TRANSLATE_NOOP("Convert", "Oil painting 2"), "", tvkOil2, {0, 16});
    rows.add(QT_TRANSLATE_NOOP("Convert", "Pointillize"), "-point", tvkPointillize, {3, 100});
    rows.add(QT_TRANSLATE_NOOP("Convert", "Shear"), "-shear", tvkShear);
    rows.add(QT_TRANSLATE_NOOP("Convert", "Slice"), "-slice", tvkSlice);
    rows.add(QT_TRANSLATE_NOOP("Convert", "Spread"), "-spread", tvkSpread, {1, 32});
    rows.add(QT_TRANSLATE_NOOP("Convert", "Swirl"), "-swirl", tvkSwirl, {0, 359});
    rows.add(QT_TRANSLATE_NOOP("Convert", "Tile"), "-tile", tvkTile, {1, 64});
}
