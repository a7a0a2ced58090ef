// Preloaded into sandboxed programs that call tmpfile(), which always uses /tmp. This version creates the
// file in their working folder instead.
#include <unistd.h>

#include <cstdio>
#include <cstdlib>

FILE* tmpfile()
{
    char name[] = "tmpXXXXXX";
    const int file = mkstemp(name);
    if (file < 0)
        return nullptr;
    unlink(name);
    return fdopen(file, "w+b");
}
