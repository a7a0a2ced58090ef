// Small text helpers that do not depend on the user's language.
#include <cstdlib>
#include <cstring>

#include "libtvk/core/module.h"

// Compares, lowers and copies C strings, folding only A to Z, so the locale cannot change a result
// and other bytes, such as those of UTF-8, stay as they are.
char tvkLowerCase(char c)
{
    return c >= 'A' && c <= 'Z' ? char(c + 32) : c;
}

int MyStricmp(const char* a, const char* b)
{
    while (*a && tvkLowerCase(*a) == tvkLowerCase(*b)) {
        ++a;
        ++b;
    }
    return static_cast<unsigned char>(tvkLowerCase(*a)) - static_cast<unsigned char>(tvkLowerCase(*b));
}

void MyStrlwr(char* text)
{
    for (; *text; ++text)
        *text = tvkLowerCase(*text);
}

// The caller frees the copy; null means that memory ran out.
char* MyStrdup(const char* text)
{
    const size_t size = strlen(text) + 1;
    char* const copy = static_cast<char*>(malloc(size));
    return copy ? static_cast<char*>(memcpy(copy, text, size)) : nullptr;
}
