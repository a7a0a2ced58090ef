#include "app/convert/actions/registry.h"

#include <QCoreApplication>
#include <algorithm>

std::unique_ptr<ProcessBase> createCanvasResize();
std::unique_ptr<ProcessBase> createCrop();
std::unique_ptr<ProcessBase> createDpi();
std::unique_ptr<ProcessBase> createMirror();
std::unique_ptr<ProcessBase> createResize();
std::unique_ptr<ProcessBase> createRotate();

namespace {

std::unique_ptr<ProcessBase> (*const creators[])() = {
    createCanvasResize, createCrop, createDpi, createMirror, createResize, createRotate,
};

QString sortKey(const std::unique_ptr<ProcessBase>& action)
{
    return QCoreApplication::translate("Convert", action->name()).toLower();
}

}  // namespace

ActionRegistry createActions()
{
    ActionRegistry actions;
    for (const auto create : creators)
        actions.push_back(create());
    std::stable_sort(actions.begin(), actions.end(),
                     [](const auto& a, const auto& b) { return sortKey(a) < sortKey(b); });
    return actions;
}

const ProcessBase* findAction(const ActionRegistry& actions, const QString& scriptName)
{
    const auto found = std::find_if(actions.begin(), actions.end(),
                                    [&](const auto& action) { return action->scriptName() == scriptName; });
    return found == actions.end() ? nullptr : found->get();
}
