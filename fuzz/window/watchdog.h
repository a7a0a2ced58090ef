// Ends the program when its window does not react for a time in which a user would lose patience, with the
// stack of the main thread.
#pragma once

#include <pthread.h>

#include <atomic>
#include <condition_variable>
#include <csignal>
#include <cstdio>
#include <ctime>
#include <mutex>
#include <thread>

class Watchdog {
public:
    Watchdog() : m_thread([this, watched = pthread_self()] { watch(watched); }) {}
    ~Watchdog()
    {
        {
            const std::lock_guard lock(m_mutex);
            m_isOver = true;
        }
        m_end.notify_all();
        m_thread.join();
    }

    void pat() { m_isAlive = true; }

private:
    // Processor time tells it soonest, and doesn't depend on what else the machine does.
    void watch(pthread_t watched)
    {
        const int patience = 10, patienceWithDeadlocks = 60;  // seconds
        clockid_t clock;
        pthread_getcpuclockid(watched, &clock);
        const auto worked = [clock] {
            timespec time;
            clock_gettime(clock, &time);
            return time.tv_sec;
        };
        std::unique_lock lock(m_mutex);
        time_t before = 0;
        for (int waited = 0; !m_end.wait_for(lock, std::chrono::seconds(1), [this] { return m_isOver; });) {
            if (m_isAlive.exchange(false)) {
                before = worked();
                waited = 0;
            } else if (worked() - before > patience || ++waited > patienceWithDeadlocks) {
                std::fputs("SUMMARY: the window hangs\n", stderr);
                pthread_kill(watched, SIGABRT);  // the sanitizer shows where
                return;
            }
        }
    }

    std::atomic<bool> m_isAlive = true;
    bool m_isOver = false;
    std::mutex m_mutex;
    std::condition_variable m_end;
    std::thread m_thread;  // the last, for it uses the others
};
