// The C library compares letters and reads numbers by the user's locale: in Turkish "i" is not the small "I",
// and in German "0.5" is 0.
#pragma once

// The rules of the C locale for the calling thread, as long as this lives.
class PlainLocale {
public:
    PlainLocale();
    ~PlainLocale();
    PlainLocale(const PlainLocale&) = delete;
    PlainLocale& operator=(const PlainLocale&) = delete;

private:
    void* const m_before;
};
