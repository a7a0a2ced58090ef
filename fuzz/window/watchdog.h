// Ends the program when its window has not reacted for a long time, with the stack of the main thread.
#pragma once

#include <pthread.h>

#include <atomic>
#include <condition_variable>
#include <csignal>
#include <cstdio>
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
    void watch(pthread_t watched)
    {
        const std::chrono::seconds patience(60);
        std::unique_lock lock(m_mutex);
        while (!m_end.wait_for(lock, patience, [this] { return m_isOver; })) {
            if (m_isAlive.exchange(false))
                continue;
            std::fputs("SUMMARY: the window hangs\n", stderr);
            pthread_kill(watched, SIGABRT);  // the sanitizer shows where
            return;
        }
    }

    std::atomic<bool> m_isAlive = true;
    bool m_isOver = false;
    std::mutex m_mutex;
    std::condition_variable m_end;
    std::thread m_thread;  // the last, for it uses the others
};
