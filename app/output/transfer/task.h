// Long work on a thread of its own, while the interface stays alive and can cancel it.
#pragma once

#include <QObject>
#include <atomic>
#include <functional>
#include <memory>
#include <mutex>

class Task;

// What the work sees of its task.
class TaskContext {
public:
    bool isCancelled() const { return m_isCancelled; }
    void setProgress(qint64 done, qint64 total);  // cheap: only a new percentage is passed on
    // Runs in the interface thread, unless the task has gone.
    void post(std::function<void()> function);
    // For work that blocks: cancel calls this in the interface thread. Empty for none.
    void setInterrupt(std::function<void()> interrupt);

private:
    friend class Task;

    std::atomic<bool> m_isCancelled{false};
    int m_percent = -1;
    std::mutex m_lock;  // guards the members below
    Task* m_task = nullptr;
    std::function<void()> m_interrupt;
};

class Task : public QObject {
    Q_OBJECT

public:
    explicit Task(QObject* parent = nullptr);
    ~Task() override;

    // Runs an event loop until work(TaskContext&) has ended, and answers its result. When the program ends
    // first, the answer is an empty result and the work is left behind, so it must own all that it uses.
    template <class Work>
    auto run(Work work)
    {
        using Result = decltype(work(*m_context));
        const auto result = std::make_shared<Result>();
        return wait([work, result](TaskContext& context) { *result = work(context); }) ? *result : Result();
    }

    void cancel();  // for good, also work that has not begun
    bool isCancelled() const { return m_context->isCancelled(); }

signals:
    void progress(int percent);
    void workEnded();

private:
    bool wait(const std::function<void(TaskContext&)>& work);

    const std::shared_ptr<TaskContext> m_context;
};
