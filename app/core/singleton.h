// One process-wide instance of a settings class, created on first use. Creation is not thread-safe: start-up
// creates every instance before other threads run, and shutdown destroys them.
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
