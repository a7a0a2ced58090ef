// What the tests of actions share. Each group of actions has a file here; it needs rows only for what the
// tests over the whole registry cannot know:
//
//     const ActionCases cases({{"Watermark", "file=PICTURE"}, {"Clean metadata", "flags=63", Metadata}});
#pragma once

#include <functional>
#include <vector>

#include "app/convert/actions/registry.h"
#include "tests/app/support/params.h"
#include "tests/support/picture.h"

// What an action is there to change.
enum MayChange {
    Resolution = 1,
    Metadata = 2,  // with comment and profile
    Transparency = 4,
};

struct ActionCase {
    const char* action;  // its name in the menu
    // Where the panel's defaults do nothing, or fail. PICTURE stands for the path of a small RGBA picture;
    // the action is then expected to fail, and to say why, when that is missing.
    const char* params = "";
    int mayChange = 0;                             // MayChange
    std::function<void(ParamList&)> prepare = {};  // for values that cannot be written down
};

// What a script gives, and what the panel then holds.
struct Filling {
    const char *action, *given, *shown;
};

// The given values take the place of the panel's defaults.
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

// With the panel's defaults for the values that are not given.
bool runAction(const char* name, const ParamList& params, TVK_BITMAP* picture,
               const ProcessContext& context = {1, "x.jpg"});
inline bool runAction(const char* name, const QString& params, TVK_BITMAP* picture,
                      const ProcessContext& context = {1, "x.jpg"})
{
    return runAction(name, parseParams(params), picture, context);
}

// The path of a PNG file with the picture, which stays until the tests end.
QString pictureFile(const TVK_BITMAP& picture);
