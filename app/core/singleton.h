// One object of a settings class for the whole process, made with its first use. Nothing locks that first
// use: start-up takes every instance before another thread runs, and shut-down destroys them.
#pragma once

template <class T>
class MySingleton {
public:
    static T& instance()
    {
        if (!m_ptr)
            m_ptr = new T;
        return *m_ptr;
    }

    static void destroy()
    {
        delete m_ptr;
        m_ptr = nullptr;
    }

private:
    inline static T* m_ptr = nullptr;
};
