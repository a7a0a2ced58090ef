#pragma once

#include <exception>
#include <new>
#include <stdexcept>

#include "libtvk/api/result.h"

// What work() returns. Where the standard library gives up, that is a result code too: neither the library's
// callers nor codecs written in C expect exceptions.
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
