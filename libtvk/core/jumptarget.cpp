#include "libtvk/core/jumptarget.h"

// The only function that a jump ends in: nothing of it changes between setjmp and the jump.
bool JumpTarget::land(void (*call)(const void*), const void* steps)
{
    if (setjmp(m_place))
        return false;
    call(steps);
    return true;
}
