#pragma once

#include <exception>
#include <new>
#include <stdexcept>

#include "libtvk/api/result.h"

// Runs work() and returns its result. Exceptions of the standard library become result codes, because neither
// the library's callers nor codecs written in C expect them.
template <class Work>
short tvkCatch(const Work& work)
{
    try {
        return work();
    } catch (const std::bad_alloc&) {
        return tvkNoMemory;
    } catch (const std::length_error&) {
        return tvkNoMemory;
    } catch (const std::exception&) {
        return tvkCorrupt;
    }
}
