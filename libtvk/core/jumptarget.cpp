#include "libtvk/core/jumptarget.h"

// The only caller of setjmp: none of its locals changes before the longjmp.
bool JumpTarget::land(void (*call)(const void*), const void* steps)
{
    if (setjmp(m_place))
        return false;
    call(steps);
    return true;
}
