// Shared by the action tests. Each group of actions has a file here, which needs rows only for what the
// generic tests over the whole registry cannot know:
//
//     const ActionCases cases({{"Watermark", "file=PICTURE"}, {"Clean metadata", "flags=63", Metadata}});
#pragma once

#include <functional>
#include <vector>

#include "app/convert/actions/registry.h"
#include "tests/app/support/params.h"
#include "tests/support/picture.h"

// What an action is allowed to change, besides the pixels.
enum MayChange {
    Resolution = 1,
    Metadata = 2,  // including the comment and the colour profile
    Transparency = 4,
};

struct ActionCase {
    const char* action;  // its name in the menu
    // Needed if the panel's defaults do nothing or fail. PICTURE stands for the path of a small RGBA picture;
    // if that file is missing, the action is expected to fail with a message.
    const char* params = "";
    int mayChange = 0;                             // MayChange
    std::function<void(ParamList&)> prepare = {};  // for values that have no text form
};

// Parameters as given by a script, and the parameters that the panel then returns.
struct Filling {
    const char *action, *given, *shown;
};

// The expected command line text for an action. The given parameters override the panel's defaults.
struct CommandLine {
    const char *action, *params, *text;
};

// Adds a group's rows before the tests run.
struct ActionCases {
    explicit ActionCases(const std::vector<ActionCase>& cases, const std::vector<Filling>& fillings = {},
                         const std::vector<CommandLine>& commandLines = {});
};

const ActionRegistry& allActions();
const ProcessBase& actionNamed(const char* name);

// Parameters that are not given take the panel's defaults.
bool runAction(const char* name, const ParamList& params, TVK_BITMAP* picture,
               const ProcessContext& context = {1, "x.jpg"});
inline bool runAction(const char* name, const QString& params, TVK_BITMAP* picture,
                      const ProcessContext& context = {1, "x.jpg"})
{
    return runAction(name, parseParams(params), picture, context);
}

// Saves the picture as a PNG file that lasts until the tests end, and returns its path.
QString pictureFile(const TVK_BITMAP& picture);
