// Waiting for disk access that the window needs, on a folder that may hang (a network mount, for example).
#pragma once

#include <QString>
#include <functional>
#include <future>
#include <optional>

#include "app/core/diskthreads.h"

class QWidget;

// After a short delay, a message box shows the path and lets the user cancel; the result is then false.
// `isDone` waits for at most the time that it is given.
bool waitWithBox(QWidget* parent, const QString& path,
                 const std::function<bool(std::chrono::milliseconds)>& isDone);

// Returns nothing if the user cancels. The work then continues in the background, so it must capture by
// value.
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
