// For what the window cannot go on without, from a folder that may never answer.
#pragma once

#include <QString>
#include <functional>
#include <future>
#include <optional>

#include "app/core/diskthreads.h"

class QWidget;

// After a moment a box names the path and lets the user give up, which makes the result false. The function
// waits for as long as it is told.
bool waitWithBox(QWidget* parent, const QString& path,
                 const std::function<bool(std::chrono::milliseconds)>& isDone);

// Nothing when the user gives up. The work then goes on unseen, so it must use only what it has copied.
template <class Work>
auto waitForDisk(QWidget* parent, const QString& path, Work work) -> std::optional<decltype(work())>
{
    const auto task = std::make_shared<std::packaged_task<decltype(work())()>>(work);
    auto result = task->get_future();
    startDiskThread([task] { (*task)(); });
    if (!waitWithBox(parent, path,
                     [&](auto time) { return result.wait_for(time) == std::future_status::ready; }))
        return {};
    return result.get();
}
