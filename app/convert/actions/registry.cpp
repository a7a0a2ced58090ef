/*
 * Builds the list of all actions and finds actions in it. createActions runs four functions that
 * call the factories defined in the actions' own files and append the results, then sorts the list
 * by translated name. The translations must therefore be installed before it runs, and a later
 * change of language does not reorder the list. findAction searches by script name, which does not
 * depend on the language.
 */
#include "app/convert/actions/registry.h"

#include <QCoreApplication>
#include <algorithm>

// Each action's file defines a factory function. A misspelt name causes a linker error.
#define ACTION(create)                            \
    extern std::unique_ptr<ProcessBase> create(); \
    actions.push_back(create())
// For files that append several actions themselves. Like ACTION, it expands to two statements and
// needs a variable named `actions` in scope, so it cannot be the body of an `if` without braces.
#define ROWS(add)              \
    void add(ActionRegistry&); \
    add(actions)

// The order does not matter: the registry is sorted.
static void addImageActions(ActionRegistry& actions)
{
    // Size and position
    ACTION(createAspectPad);
    ACTION(createAutoCrop);
    ACTION(createAutoDeskew);
    ACTION(createCanvasResize);
    ACTION(createCrop);
    ACTION(createMirror);
    ACTION(createResize);
    ACTION(createRotate);
    ACTION(createZealousCrop);

    // Colours and transparency
    ACTION(createClearTransparent);
    ACTION(createColourDepth);
    ACTION(createExtractChannel);
    ACTION(createReplaceColour);
    ACTION(createTransparentColour);

    // Overlays
    ACTION(createMask);
    ACTION(createQrCode);
    ACTION(createText);
    ACTION(createVignette);
    ACTION(createWatermark);

    // Metadata
    ACTION(createCleanMeta);
    ACTION(createDpi);
    ACTION(createIcc);
    ACTION(createIptc);
}

// These functions are static rather than in the unnamed namespace, because the macros declare the
// factories inside them. There the declarations would name functions of the unnamed namespace, and
// the real ones would not be linked.
static void addMapActions(ActionRegistry& actions)
{
    ROWS(addMapRows);
    ROWS(addPercentileActions);
    ACTION(createAdjust);
    ACTION(createBalance);
    ACTION(createCurves);
    ACTION(createHls);
    ACTION(createLevels);
    ACTION(createMonoMixer);
    ACTION(createPoints);
    ACTION(createPosterize);
    ACTION(createSaturation);
    ACTION(createShadowHighlight);
    ACTION(createSwap);
    ACTION(createTemperature);
}

static void addFilterActions(ActionRegistry& actions)
{
    ROWS(addFilterRows);
    ROWS(addWindowFilters);
    ACTION(createEdgeDetect);
    ACTION(createUnsharp);
}

// The grouping here is only for the reader: the submenu comes from the category that each action
// passes to its constructor.
static void addMiscActions(ActionRegistry& actions)
{
    ROWS(addMiscRows);
    ACTION(createAddNoise);

    // Frames
    ACTION(createBlurredFrame);
    ACTION(createBorder);
    ACTION(createBorder3D);
    ACTION(createInnerFrame);
    ACTION(createOldCamera);
    ACTION(createPhotoSpread);

    // Distortions and textures
    ACTION(createCrystallize);
    ACTION(createDeinterlace);
    ACTION(createOffset);
    ACTION(createWaves);

    // Looks
    ACTION(createBloom);
    ACTION(createFantasy);
    ACTION(createFilm);
    ACTION(createHalftone);
    ACTION(createRetro);
    ACTION(createSymmetry);
}

namespace {

// Ignores case but compares by character code, not by the rules of the language, so a name
// starting with "ä" comes after one starting with "z".
bool actionNameLess(const std::unique_ptr<ProcessBase>& a, const std::unique_ptr<ProcessBase>& b)
{
    return QCoreApplication::translate("Convert", a->name()).toLower() <
           QCoreApplication::translate("Convert", b->name()).toLower();
}

}  // namespace

ActionRegistry createActions()
{
    ActionRegistry actions;
    // The element type is deduced from the list, so all functions in it must have the same
    // signature.
    for (const auto add : {addImageActions, addMapActions, addFilterActions, addMiscActions})
        add(actions);
    // Stable, so that actions whose translated names are equal keep the order in which they were
    // added.
    std::stable_sort(actions.begin(), actions.end(), actionNameLess);
    return actions;
}

// The match is exact, including case: "Film_Simulation" is found, "film_simulation" is not. The
// registry keeps ownership, so the pointer is valid only as long as the action stays in it. Null
// means that no action has this name.
const ProcessBase* findAction(const ActionRegistry& actions, const QString& scriptName)
{
    const auto found = std::find_if(actions.begin(), actions.end(),
                                    [&](const auto& action) { return action->scriptName() == scriptName; });
    return found == actions.end() ? nullptr : found->get();
}
