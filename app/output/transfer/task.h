// Runs long work on a worker thread, while the GUI stays responsive and can cancel it.
#pragma once

#include <QObject>
#include <atomic>
#include <functional>
#include <memory>
#include <mutex>

class Task;

// The worker's interface to its task.
class TaskContext {
public:
    bool isCancelled() const { return m_isCancelled; }
    void setProgress(qint64 done, qint64 total);  // cheap: emits only when the percentage changes
    // Runs the function on the GUI thread, unless the task has been destroyed.
    void post(std::function<void()> function);
    // Sets a function that cancel() calls on the GUI thread to wake blocked work. An empty one removes it.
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

    // Runs an event loop until work(TaskContext&) has finished, and returns its result. If the program quits
    // first, returns a default value and abandons the work, which must therefore own everything it uses.
    template <class Work>
    auto run(Work work)
    {
        using Result = decltype(work(*m_context));
        const auto result = std::make_shared<Result>();
        return wait([work, result](TaskContext& context) { *result = work(context); }) ? *result : Result();
    }

    void cancel();  // permanent: also applies to later calls of run()
    bool isCancelled() const { return m_context->isCancelled(); }

signals:
    void progress(int percent);
    void workEnded();

private:
    bool wait(const std::function<void(TaskContext&)>& work);

    const std::shared_ptr<TaskContext> m_context;
};
